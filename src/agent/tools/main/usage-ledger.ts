/*
 * Keeps a count and the last time of use for tools, skills and MCP servers in one JSON file. The
 * entries are read at the first need and then held in memory; a use changes them there and starts
 * a timer that writes the whole file. Reading, recording and writing all go through the same map.
 * Since the timer doesn't hold the process open, flush has to be called at the end, or the latest
 * uses are lost.
 */
import { join } from 'node:path';
import { errorMessage, isRecord, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { readJsonFile } from '../../../base/files/main/json-file';
import type { UsageEntry } from '../../../shell/bridge/shared/types';

const MAX_ENTRIES = 500;
const PERSIST_DEBOUNCE_MS = 3000;

/** Outside the data folder: the pages don't load it. */
export const ledgerPath = (userData: string): string => join(userData, 'agent-usage-ledger.json');

/** What a call is a use of; null when it doesn't say. */
export function classifyToolCall(toolName: string, args: JsonRecord): Pick<UsageEntry, 'kind' | 'name'> | null {
  const tool = toolName.toLowerCase();
  if (tool.startsWith('mcp__')) {
    // 'mcp__github__create_issue' splits into mcp, github and create_issue, so all tools of a
    // server count as one use of github.
    const name = tool.split('__')[1];
    return name ? { kind: 'mcp', name } : null;
  }
  if (tool !== 'use_skill' && tool !== 'skill') return { kind: 'tool', name: tool };
  const name = String(args.skill_name || args.skillName || args.name || '');
  return name ? { kind: 'skill', name } : null;
}

/** When each tool, skill and MCP server was used last and how often, so that the user finds those that only cost context. */
export class UsageLedger {
  /**
   * null means not read yet; the next need reads the file.
   */
  private entries: Map<string, UsageEntry> | null = null;
  /**
   * Set exactly while a write is waiting, which flush relies on.
   */
  private timer: NodeJS.Timeout | undefined;

  constructor(
    private readonly userData: string,
    private readonly now: () => number = Date.now,
  ) {}

  /** Never throws. */
  recordUse(kind: UsageEntry['kind'], name: string): void {
    if (!name) return;
    try {
      const entries = this.open();
      const key = `${kind}:${name}`;
      entries.set(key, { kind, name, lastUsed: this.now(), count: (entries.get(key)?.count || 0) + 1 });
      // getUsage sorts the latest first, so what lies beyond the limit is the least recently used.
      if (entries.size > MAX_ENTRIES) for (const old of this.getUsage().slice(MAX_ENTRIES)) entries.delete(keyOf(old));
      // A waiting timer is kept and not restarted, so steady use can't put the write off for ever.
      this.timer ??= setTimeout(() => this.write(), PERSIST_DEBOUNCE_MS).unref();
    } catch (error) {
      console.warn('[usageLedger] 记录失败（忽略）:', errorMessage(error));
    }
  }

  /** The file has gone. */
  forget(): void {
    this.entries = null;
  }

  /** Latest use first. */
  getUsage(): UsageEntry[] {
    // Entries from the file may lack a time or a count; without the defaults the sort would
    // compare with undefined.
    const entries = [...this.open().values()].map(({ kind, name, lastUsed, count }) => ({
      kind,
      name,
      lastUsed: lastUsed || 0,
      count: count || 1,
    }));
    return entries.sort((a, b) => b.lastUsed - a.lastUsed);
  }

  private open(): Map<string, UsageEntry> {
    if (this.entries) return this.entries;
    const content = readJsonFile(ledgerPath(this.userData));
    const stored = content.state === 'there' ? recordOf(recordOf(content.value).entries) : {};
    // Drops whatever isn't a record, since the file may hold anything.
    const entries = Object.entries(stored).filter((entry): entry is [string, never] => isRecord(entry[1]));
    this.entries = new Map(entries);
    return this.entries;
  }

  /** The application ends: what waits is written now. */
  flush(): void {
    if (this.timer) this.write();
  }

  private write(): void {
    clearTimeout(this.timer);
    // Cleared before the attempt, so that the next use starts a new timer even when this write
    // fails.
    this.timer = undefined;
    try {
      const content = { version: 1, entries: Object.fromEntries(this.open()) };
      replaceFileSync(ledgerPath(this.userData), JSON.stringify(content, null, 2));
    } catch (error) {
      console.warn('[usageLedger] 落盘失败（忽略）:', errorMessage(error));
    }
  }
}

/**
 * Has to build the same key as recordUse, or dropping old entries would miss them.
 */
const keyOf = ({ kind, name }: UsageEntry): string => `${kind}:${name}`;
