/*
 * Builds the refusals for a file or host that a rule denies: a Chinese sentence as the reason, and
 * an audit entry that names the rule.
 */
import type { JsonRecord } from '../../../../base/data/shared/objects';
import type { FileOperation } from '../../shared/path-denials';
import type { Refusal } from '../commands/command-refusal';
import type { RuleVerdict } from './rule-engine';

type Rule = Pick<RuleVerdict, 'ruleId' | 'note'>;

/**
 * A verdict that comes from a zone has no ruleId; the entry then holds null instead of lacking the
 * key.
 */
const ruleDetail = ({ ruleId, note }: Rule): JsonRecord => ({ ruleId: ruleId ?? null, note: note ?? null });

export const fileRefusal = (path: string, operation: FileOperation, rule: Rule): Refusal => ({
  reason: '安全规则拒绝访问该文件',
  audit: { category: 'file', eventType: 'file.rule-denied', detail: { path, op: operation, ...ruleDetail(rule) } },
});

export const hostRefusal = (tool: string, url: string, rule: Rule): Refusal => ({
  reason: `安全规则拒绝访问该域名${rule.note ? `：${rule.note}` : ''}。如需调整请到 设置 → 安全中心 修改规则。`,
  audit: { category: 'network', eventType: 'network.rule-denied', detail: { tool, url, ...ruleDetail(rule) } },
});
