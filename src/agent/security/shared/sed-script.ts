/** A regular expression or replacement up to its end mark. Systems differ about brackets that hold the mark or "\]". */
const part = (mark: string): string =>
  `(?:\\\\.|\\[(?!\\^\\])(?:\\\\?[^\\\\\\]\\[${mark}]|\\\\\\\\)+\\]|[^\\\\\\[${mark}])*`;
const substitution = (mark: string): string => `s${mark}${part(mark)}${mark}${part(mark)}${mark}[gpiI\\d]*`;

const ADDRESS = `(?:\\d+(?:~\\d+)?|\\$|/${part('/')}/I?)`;
const PREFIX = `[\\s;{}]*(?:${ADDRESS}(?:,[+~]?${ADDRESS})?\\s*!?\\s*)?`;
const SUBSTITUTIONS = ['/', '\\|', '#', ',', '@', ':'].map(substitution).join('|');
const COMMAND = new RegExp(`${PREFIX}(?:\\{|(?:[=dDgGhHlnNpPxz]|[qQ]\\d*|${SUBSTITUTIONS})(?=[\\s;{}]|$))`, 'y');

/** Whether a script for `sed` only chooses and changes what is printed: "e", "w" and "r" run, write and read. */
export function isHarmlessSed(script: string): boolean {
  COMMAND.lastIndex = 0;
  while (!/^[\s;{}]*$/.test(script.slice(COMMAND.lastIndex))) {
    if (!COMMAND.test(script)) return false;
  }
  return true;
}
