/*
 * Puts into words for the user what a rule covers and which earlier rules decide before it. The
 * whole list goes into a `RuleEngine`, which is then asked about one sample made from each rule's
 * matcher. If the deciding rule has another action, it is named behind the description of the
 * coverage.
 */
import { attempt } from '../../../../base/data/shared/attempt';
import { kindOf } from '../../../../base/files/main/entry-kind';
import type { DescribedRule, RuleCategory, RuleDraft } from '../../../../shell/bridge/shared/types';
import { faultInMatcher, folderOf, placesOfRule } from './meaning';
import { hostOfRule } from './patterns';
import { RuleEngine, type RuleVerdict } from './rule-engine';

const ACTION_NAMES = { allow: '放行', ask: '询问', deny: '拒绝' };
const OPERATIONS = { read: '读取', write: '写入', delete: '删除' };

/** What each rule of an ordered list covers now, for the user; null for one without a text. */
export function describeRules(category: RuleCategory, rules: readonly RuleDraft[]): (DescribedRule | null)[] {
  // The position serves as the id, so that a verdict's `ruleId` can be turned back into an index
  // into `rules`.
  const stored = rules.map((rule, at) => ({ ...rule, id: String(at), source: 'user' }));
  const engine = new RuleEngine({ [category]: { rules: stored } });
  return rules.map(({ matcher, op, action, enabled }, at) => {
    if (!matcher.trim()) return null;
    const fault = faultInMatcher(category, matcher);
    if (fault) return { text: fault, isFault: true };
    const firsts = new Map<string, string[]>();
    for (const [operation, verdict] of enabled ? verdictsOn(engine, category, matcher, op) : []) {
      // Without a verdict the rule stands in for itself; its action is then equal and nothing is
      // added.
      const first = rules[Number(verdict?.ruleId ?? at)]!;
      if (first.action === action) continue;
      const name = `「${first.matcher.trim()}」（${ACTION_NAMES[first.action]}）`;
      // Operations decided by the same earlier rule are gathered, giving 读取、写入 before one mention
      // of it instead of two.
      firsts.set(name, [...(firsts.get(name) ?? []), operation]);
    }
    const before = [...firsts].map(([name, operations]) => `；${operations.join('、')}先按前面的${name}`);
    return { text: `管到：${coverageOf(category, matcher)}${before.join('')}`, isFault: false };
  });
}

/** Which rule decides on something that this one covers, by what is done with it. */
function verdictsOn(
  engine: RuleEngine,
  category: RuleCategory,
  matcher: string,
  only: RuleDraft['op'] = 'any',
): [operation: string, verdict: RuleVerdict | null][] {
  // The engine needs something concrete, so a run of wildcards becomes one letter: `*.pem` is
  // tried as `x.pem`.
  const sample = (text: string): string => text.replace(/[*?]+/g, 'x');
  if (category === 'command') return [['', engine.evaluateCommand(matcher.replaceAll('*', ''))]];
  if (category === 'network') return [['', engine.evaluateNetwork(sample(hostOfRule(matcher).replace(/^\*\./, '')))]];
  const path = sample((placesOfRule(matcher)[0] ?? '').replace(/^\*+[/\\]*/, '/'));
  return (['read', 'write', 'delete'] as const)
    .filter((operation) => only === 'any' || only === operation)
    .map((operation) => [OPERATIONS[operation], engine.evaluateFile(path, operation)]);
}

/** What a rule covers now, for the user. */
function coverageOf(category: RuleCategory, matcher: string): string {
  const text = matcher.trim();
  if (text === '*') return { file: '所有文件', command: '所有命令', network: '所有网址' }[category];
  if (category === 'command') return `「${text.replace(/\*$/, '')}」开头的命令`;
  if (category === 'network') {
    const host = hostOfRule(text).replace(/^\*\./, '');
    return host.includes('*') ? `符合 ${host} 的网站` : `${host} 和它的子域名`;
  }
  return placesOfRule(text).map(coverageOfPlace).join('；');
}

function coverageOfPlace(place: string): string {
  const name = place.startsWith('**') ? place.replace(/^\*+[/\\]*/, '') : '';
  if (name) return /[*?]/.test(name) ? `任何文件夹里符合 ${name} 的` : `任何文件夹里叫「${name}」的文件或文件夹`;
  const folder = folderOf(place);
  const rest = place.slice(folder.length).replace(/^[/\\]/, '');
  // If nothing but stars is left behind the folder, the rule covers all of it; a rest such as
  // `*.txt` is named as a pattern instead.
  if (!/^\**$/.test(rest)) return `${folder} 里符合 ${rest} 的`;
  const kind = attempt('[Security] 规则的位置', () => kindOf(folder));
  if (kind === 'file') return `文件 ${folder}`;
  return `${folder} 和里面的全部内容${kind === null ? '（现在还没有）' : ''}`;
}
