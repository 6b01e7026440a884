import type { ShellWord } from './shell-line';
import type { StartedProgram } from './started-programs';

export type FileOperation = 'read' | 'write' | 'delete';

export const nameSet = (names: string): ReadonlySet<string> => new Set(names.split(' '));

export const DELETING = nameSet(
  'rm trash trash-put rmdir unlink shred srm del erase rd ri remove-item clear-recyclebin rimraf',
);
export const MOVING = nameSet('mv move move-item ren rename-item');
const WRITING = nameSet('mkdir md touch tee sponge mklink fsutil out-file set-content add-content new-item');
/** What edits its files in place, and how one tells. */
const EDITS = new Map([
  ['sed', /^(?:-[nErsuz]*i|--in-place)/],
  ['perl', /^-[pnlaw0]*i/],
  ['yq', /^(?:-i|--inplace)$/],
]);

/** Programs whose first operand is a pattern or a script, with the options that take the next word as value. */
const SCRIPTED = new Map([
  ...['grep', 'egrep', 'fgrep'].map(
    (name) => [name, /^-[a-zA-Z]*[ABCmdD]$|^--(?:include|exclude|exclude-dir)$/] as const,
  ),
  ['rg', /^-[a-zA-Z]*[ABCmgtTMjr]$|^--(?:glob|iglob|type)$/],
  ['awk', /^-[Fv]$/],
  ['sed', /(?!)/],
  ['perl', /(?!)/],
  ['findstr', /(?!)/],
]);
/** A script in a file, or behind an option of its own: the first operand is a path. */
const OTHER_SCRIPT = /^-(?!i)[a-zA-Z]*[ef]|^--(?:ex?|exp\w*|reg\w*|fi?l?e?)(?:=|$)/;
/** The same for `findstr`. */
const OTHER_SEARCH = /^\/[cg]:/i;

const SWITCH = /^\/[a-z]+(?::|$)/i;
export const isOption = (text: string, isWindows: boolean): boolean =>
  text.startsWith('-') || (isWindows && SWITCH.test(text));

/** Whether a program of this name deletes or moves what it is given. */
export const isTakingAway = (name: string): boolean => DELETING.has(name) || MOVING.has(name);

/** What a program does with the files that it is given. */
export function operationOf(started: StartedProgram): FileOperation {
  if (isTakingAway(started.name)) return 'delete';
  return WRITING.has(started.name) || editsInPlace(started) ? 'write' : 'read';
}

export const editsInPlace = ({ name, words }: StartedProgram): boolean =>
  words.some(({ text }) => EDITS.get(name)?.test(text));

/** Patterns, scripts and sets of characters: whatever they look like, they are no paths. */
export function textsOf({ name, words }: StartedProgram, isWindows: boolean): ShellWord[] {
  if (name === 'tr') return words;
  if (/^(?:docker|podman|kubectl)$/.test(name)) {
    const exec = words.findIndex(({ text }) => text === 'exec');
    // The paths behind it are those of another system. Secrets may well be the same.
    return exec < 0 ? [] : words.slice(exec).filter(({ text }) => !/\.(?:env|ssh)/i.test(text));
  }
  const valued = SCRIPTED.get(name);
  if (!valued) return [];
  const before = (at: number): string => words[at - 1]?.text ?? '';
  const scripts = words.filter((_, at) => /^-[a-zA-Z]*e$/.test(before(at)));
  if (words.some(({ text }) => (name === 'findstr' ? OTHER_SEARCH : OTHER_SCRIPT).test(text))) return scripts;
  const first = words.find(({ text }, at) => {
    // macOS wants an ending for the old file behind "-i", be it an empty one.
    const isEnding = name === 'sed' && text === '' && EDITS.get(name)!.test(before(at));
    return !isOption(text, isWindows) && !isEnding && !valued.test(before(at));
  });
  return first ? [first] : [];
}
