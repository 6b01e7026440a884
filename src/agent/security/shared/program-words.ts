import { CRITICAL_PATTERNS } from '../../tools/shared/core-files';
import type { ShellWord } from './shell-line';
import type { StartedProgram } from './started-programs';

export type FileOperation = 'read' | 'write' | 'delete';

const nameSet = (names: string): ReadonlySet<string> => new Set(names.split(' '));

export const DELETING = nameSet('rm rmdir unlink shred srm del erase rd ri remove-item clear-recyclebin');
const MOVING = nameSet('mv move move-item');
const COPYING = nameSet('cp copy xcopy robocopy copy-item');
const WRITING = nameSet('mkdir md touch tee mklink fsutil out-file set-content add-content new-item');
/** They mostly write their last operand, and maybe others. */
const LINKING = nameSet('ln install rsync truncate');
const DOWNLOADING = nameSet('dd curl wget');
/** Options of many programs; the next word names what they write. */
const OUTPUT = /^(?:-[oO]|--(?:output|out|outfile|output-document|directory-prefix))$/;
const OUTPUT_VALUE = /^(?:of|--(?:output|out|outfile|output-document|directory-prefix))=(?=.)/;

/** What edits its files in place, and how one tells. */
const EDITS = new Map([
  ['sed', /^(?:-[nErsuz]*i|--in-place)/],
  ['perl', /^-[pnlaw0]*i/],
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

const SWITCH = /^\/[a-z]+(?::|$)/i;
const isOption = (text: string, isWindows: boolean): boolean =>
  text.startsWith('-') || (isWindows && SWITCH.test(text));

/** What a program does with the files that it is given. */
export function operationOf({ name, words }: StartedProgram): FileOperation {
  if (DELETING.has(name) || MOVING.has(name)) return 'delete';
  return WRITING.has(name) || editsInPlace({ name, words }) ? 'write' : 'read';
}

const editsInPlace = ({ name, words }: Pick<StartedProgram, 'name' | 'words'>): boolean =>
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
  if (words.some(({ text }) => OTHER_SCRIPT.test(text))) return scripts;
  const first = words.find(({ text }, at) => {
    // macOS wants an ending for the old file behind "-i", be it an empty one.
    const isEnding = name === 'sed' && text === '' && EDITS.get(name)!.test(before(at));
    return !isOption(text, isWindows) && !isEnding && !valued.test(before(at));
  });
  return first ? [first] : [];
}

const operandsOf = (started: StartedProgram, isWindows: boolean): ShellWord[] => {
  const texts = new Set(textsOf(started, isWindows));
  return started.words.filter(
    (word) => !isOption(word.text, isWindows) && !/^[;+]$/.test(word.text) && !texts.has(word),
  );
};

/** The words that certainly name a file that is written, each with its path: whatever they look like. */
export function targetsOf(started: StartedProgram, isWindows: boolean): [ShellWord, ShellWord][] {
  const { name } = started;
  const operands = operandsOf(started, isWindows);
  if (name === 'tee' || editsInPlace(started)) return operands.map((word) => [word, word]);
  if (COPYING.has(name) || MOVING.has(name)) return destinationOf(started, operands);
  if (!LINKING.has(name) && !DOWNLOADING.has(name)) return [];
  return operands
    .map((word): [ShellWord, ShellWord] => [word, behind(word, /^(?:of=)?(?:\.\/)?/.exec(word.text)![0])])
    .filter(([, { text }]) => CRITICAL_PATTERNS.test(text));
}

/** The words that probably name a file that is written: enough to ask about it, not to refuse it. */
export function outputsOf(started: StartedProgram, isWindows: boolean): [ShellWord, ShellWord][] {
  const { name, words } = started;
  const unpacksTo = { tar: /^(?:-C|--directory)$/, unzip: /^-d$/, wget: /^-P$/ }[name];
  const unpacks = name !== 'tar' || /^-?[a-zA-Z]*x|^--(?:extract|get)$/.test(words[0]?.text ?? '');
  const outputs = words.flatMap((word, at): [ShellWord, ShellWord][] => {
    const before = words[at - 1]?.text ?? '';
    if (OUTPUT.test(before) || (unpacks && unpacksTo?.test(before))) return [[word, word]];
    const [option] = OUTPUT_VALUE.exec(word.text) ?? [];
    return option ? [[word, behind(word, option)]] : [];
  });
  const operands = operandsOf(started, isWindows);
  const last = operands.at(-1);
  // "host:path" lies on another machine.
  const isLinked =
    LINKING.has(name) && last && (operands.length > 1 || name === 'truncate') && !/^[\w.@-]+:/.test(last.text);
  return isLinked ? [...outputs, [last, last]] : outputs;
}

function destinationOf({ words }: StartedProgram, operands: readonly ShellWord[]): [ShellWord, ShellWord][] {
  const at = words.findIndex(({ text }) => /^(?:-[a-zA-Z]*t|--target-directory(?:=.*)?)$/s.test(text));
  const option = words[at];
  if (option?.text.includes('=')) return [[option, behind(option, '--target-directory=')]];
  const destination = option ? words[at + 1] : operands.length > 1 ? operands.at(-1) : undefined;
  return destination ? [[destination, destination]] : [];
}

/** The project's core files that are written under their own name, when a file is copied into a folder. */
export function coreFilesCopied(started: StartedProgram, isWindows: boolean): string[] {
  if (!COPYING.has(started.name) && !MOVING.has(started.name)) return [];
  const operands = operandsOf(started, isWindows);
  const [[word, folder] = []] = destinationOf(started, operands);
  if (!folder || !/(?:^|[\\/])\.{0,2}$/.test(folder.text)) return [];
  const names = operands.filter((operand) => operand !== word).map(({ text }) => text.replace(/^.*[\\/]/s, ''));
  return names.filter((name) => CRITICAL_PATTERNS.test(name)).map((name) => `${folder.text}/${name}`);
}

const behind = ({ text, live }: ShellWord, start: string): ShellWord => ({
  text: text.slice(start.length),
  live: live.slice(start.length),
});
