import type { Call, Line } from './calls';
import { copied } from './programs/written';
import { isWritten } from './steps';

/** The names of files that a line may put another text in the place of; some of them may not be there. */
export const namesReplaced = ({ calls }: Line): string[] =>
  calls.filter(({ isElsewhere }) => !isElsewhere).flatMap((call) => [...redirected(call), ...replacedBy(call)]);

const redirected = ({ redirects }: Call): string[] =>
  redirects.filter((word) => isWritten(word) && !word.sign.includes('>>')).map(({ text }) => text);

function replacedBy({ name, own, row }: Call): string[] {
  const texts = own.map(({ text }) => text);
  const operands = texts.filter((text) => !text.startsWith('-'));
  if (/^(?:tee|sponge)$/.test(name)) return texts.some((text) => /^-(?:\w*a|-append)/.test(text)) ? [] : operands;
  const destination = operands.at(-1);
  if (row.writes !== copied || operands.length < 2) return [];
  // In a folder they keep their names.
  const names = operands.slice(0, -1).map((source) => source.replace(/^.*[\\/](?=.)/s, ''));
  return [destination!, ...names.map((name) => `${destination}/${name}`)];
}
