import { DAY_MS } from '../../../base/data/shared/dates';
import type { McpServerSummary, UsageEntry } from '../../../shell/bridge/shared/types';

/** Days without use after which a capability only costs context. */
const IDLE_DAYS = 30;

/** A skill or server that the user can switch off. */
export interface Capability {
  kind: 'skill' | 'mcp';
  name: string;
  lastUsed: number; // ms; 0: never
  count: number;
  isOff: boolean;
}

/** Used last first. Of the skills only those that there are: the ledger also knows the ones that were deleted or renamed. */
export function capabilities(
  entries: readonly UsageEntry[],
  servers: readonly Pick<McpServerSummary, 'name' | 'disabled' | 'segment'>[],
  hidden: readonly string[],
  present: readonly { name: string }[],
): Capability[] {
  const skills = entries
    .filter(({ kind, name }) => kind === 'skill' && present.some((skill) => skill.name === name))
    .map(({ name, lastUsed, count }) => ({
      kind: 'skill' as const,
      name,
      lastUsed,
      count,
      isOff: hidden.includes(name),
    }));
  const mcp = servers.map(({ name, disabled, segment }) => {
    // The ledger knows a server by what stands for it in the names of its tools.
    const used = entries.find((entry) => entry.kind === 'mcp' && entry.name === segment.toLowerCase());
    return { kind: 'mcp' as const, name, lastUsed: used?.lastUsed ?? 0, count: used?.count ?? 0, isOff: disabled };
  });
  return [...skills, ...mcp].sort((a, b) => b.lastUsed - a.lastUsed);
}

export const isIdle = ({ isOff, lastUsed }: Capability, now: number): boolean =>
  !isOff && lastUsed > 0 && now - lastUsed > IDLE_DAYS * DAY_MS;

export function summaryOf(all: readonly Capability[], now: number): string {
  if (all.length === 0) return '技能、MCP 与工具的最后使用时间；长期不用的建议关闭，省上下文也更清爽';
  const idle = all.filter((one) => isIdle(one, now)).length;
  const unused = all.filter(({ isOff, lastUsed }) => !isOff && !lastUsed).length;
  const total = `共 ${all.length} 项能力`;
  if (idle > 0)
    return `${total}，其中 ${idle} 项已启用但超过 ${IDLE_DAYS} 天未使用——能力说明会发给模型并占用上下文，建议关闭`;
  if (unused > 0) return `${total}，其中 ${unused} 项启用后还没用过；用不上的可以先关闭，省一点上下文`;
  return `${total}，近 ${IDLE_DAYS} 天都有在用，保持得不错`;
}

export function lastUseText(lastUsed: number, now: number): string {
  if (!lastUsed) return '从未使用';
  const days = Math.floor((now - lastUsed) / DAY_MS);
  if (days <= 0) return '今天';
  return days < 30 ? `${days} 天前` : `${Math.floor(days / 30)} 个月前`;
}
