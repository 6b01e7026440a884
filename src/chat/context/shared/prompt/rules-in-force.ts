import { cutText } from '../../../../base/data/shared/text';

const MAX = 4000; // characters
/** "Lorwen应该叫小满", not "应该叫用户队长". */
const NAMES_HER = /名字|名叫|改名|自称|叫(?!用户|对方|我|[他她它])/;

/**
 * What goes along with every message of all that she was taught. The rules taught last count most, and her name is the
 * last to go.
 */
export function rulesInForce(instructions: string): string {
  if (instructions.length <= MAX) return instructions;
  const rules = instructions.split('\n\n');
  const isName = (rule: string): number => Number(NAMES_HER.test(rule));
  const ranked = rules.toReversed().sort((a, b) => isName(b) - isName(a));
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
