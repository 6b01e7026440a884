import { recordsOf } from '../../../base/data/shared/objects';
import { joinedInstructions } from '../../../shell/store/shared/instructions';
import type { AiCustomPersona } from '../../../shell/store/shared/records';

/** Rules longer than this say the same when one contains the other. */
const COMPARABLE = 20;

const fromHistory = (history: AiCustomPersona['history']): AiCustomPersona => ({
  instructions: joinedInstructions({ history }) ?? '',
  history,
});

/** One entry for each rule, oldest first. */
export const trainingHistory = (persona: AiCustomPersona | undefined): AiCustomPersona['history'] =>
  recordsOf<AiCustomPersona['history'][number]>(persona?.history).filter(
    ({ instruction }) => typeof instruction === 'string',
  );

/** The rules that the user taught in conversation; "" for a blank sheet. */
export function trainedInstructions(persona: AiCustomPersona | undefined): string {
  return typeof persona?.instructions === 'string' ? persona.instructions : '';
}

/** Those that hold whichever persona speaks: how long her answers are, what she calls the user. */
export const habits = (persona: AiCustomPersona | undefined): string[] =>
  trainingHistory(persona)
    .filter(({ everywhere }) => everywhere)
    .map(({ instruction }) => instruction);

/**
 * The newest rule stands last, since it counts where two contradict each other: also one that was taught before. One that
 * says more than earlier ones takes their place.
 */
export function withInstruction(
  persona: AiCustomPersona | undefined,
  rule: { instruction: string; everywhere: boolean },
  now: Date,
): AiCustomPersona {
  const { instruction } = rule;
  const history = trainingHistory(persona);
  const covers = (longer: string, shorter: string): boolean =>
    longer === shorter || (shorter.length > COMPARABLE && longer.includes(shorter));
  const known = history.find((entry) => covers(entry.instruction.trim(), instruction));
  const replaced = history.filter((entry) => entry === known || covers(instruction, entry.instruction.trim()));
  const everywhere = rule.everywhere || replaced.some((entry) => entry.everywhere);
  const others = history.filter((entry) => !replaced.includes(entry));
  const newest = known ?? { ts: now.toISOString(), instruction };
  return fromHistory([...others, { ...newest, ...(everywhere && { everywhere }) }]);
}

export function withoutInstruction(persona: AiCustomPersona | undefined, index: number): AiCustomPersona {
  return fromHistory(trainingHistory(persona).toSpliced(index, 1));
}
