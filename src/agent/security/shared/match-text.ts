// biome-ignore lint/suspicious/noMisleadingCharacterClass: each of them hides a word from who looks for it
const INVISIBLE = /[\u00AD\u034F\u061C\u180B-\u180E\u200B-\u200F\u202A-\u202E\u2060-\u2064\uFEFF]/g;
// biome-ignore lint/suspicious/noControlCharactersInRegex: so does each of these
const CONTROLS = /[\u0000-\u0008\u000E-\u001F\u007F-\u009F]/g;

/** A command, or the name of a program, as it is compared: nothing in it can hide a word. It is never run. */
export function normalizeForMatch(command: unknown): string {
  if (typeof command !== 'string') return '';
  return command
    .normalize('NFKC')
    .replace(INVISIBLE, '')
    .replace(/[\t\n\r\f\v]/g, ' ')
    .replace(CONTROLS, '');
}
