import { trimmed } from '../../../base/data/shared/text';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { habits, trainedInstructions, withInstruction } from '../shared/custom-persona';
import { taughtRules } from '../shared/prompt/custom-persona-rules';
import { toneInstructions } from '../shared/tone';
import { getEffectivePersonaText } from './persona';

/** What Lorwen calls the user. */
function getUserDisplayName(): string {
  return trimmed(Store.load('userName')) || '朋友';
}

/** The opening of a system prompt. `persona`: the mode of `aiConfig`. */
export function buildToneInstructions(persona?: string): string {
  return toneInstructions({
    userName: getUserDisplayName(),
    persona:
      persona === 'custom'
        ? { trained: trainedInstructions(Store.load('aiCustomPersona')) !== '' }
        : { text: getEffectivePersonaText() },
  });
}

/** The rules that the user taught and that hold in this mode. */
export function taughtInstructions(persona?: string): string {
  const stored = Store.load('aiCustomPersona');
  return persona === 'custom' ? trainedInstructions(stored) : habits(stored).join('\n\n');
}

/** They stand at the end of a system prompt: the tone of the custom persona points there. */
export const buildTaughtRules = (persona?: string): string =>
  taughtRules(taughtInstructions(persona), persona === 'custom');

/** Adds a rule that the user taught in conversation. What the default persona was told can't be about another one. */
export function addPersonaInstruction(instruction: string, everywhere = false): void {
  const rule = {
    instruction: instruction.trim(),
    everywhere: everywhere || Store.load('aiConfig')?.persona !== 'custom',
  };
  void keep({ aiCustomPersona: withInstruction(Store.load('aiCustomPersona'), rule, new Date()) });
}
