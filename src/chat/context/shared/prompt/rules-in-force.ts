import { cutText } from '../../../../base/data/shared/text';

const MAX = 4000; // characters
/** "Lorwen应该叫小满", not "应该叫用户队长". */
const NAMES_HER = /名字|名叫|改名|自称|叫(?!用户|对方|我|[他她它])/;

/**
 * What goes along with every message of all that she was taught. The rules taught last count most, but who she is stays
 * longest: her name, and what she was taught first.
 */
export function rulesInForce(instructions: string): string {
  if (instructions.length <= MAX) return instructions;
  const rules = instructions.split('\n\n');
  const weigh = (rule: string): number => (NAMES_HER.test(rule) ? 2 : Number(rule === rules[0]));
  const ranked = rules.toReversed().sort((a, b) => weigh(b) - weigh(a));
  const kept = new Set<string>();
  let room = MAX;
  for (const rule of ranked) {
    room -= rule.length + 2;
    if (room < 0) break;
    kept.add(rule);
  }
  const text = rules.filter((rule) => kept.has(rule)).join('\n\n') || cutText(ranked[0]!, MAX);
  return `...（人格规则较长，保留最近训练的内容）\n${text}`;
}
