import { CRITICAL_PATTERNS } from '../../shared/core-files';
import type { FileOperation } from '../../shared/path-denials';
import { secretIn, secretNameFitting } from '../../shared/secret-files';
import type { Call } from './calls';
import { isAbsolute } from './places';
import { fits } from './programs/fits';
import type { Row } from './programs/row';
import { isOption } from './programs/texts';
import { behindOption, certain, type WrittenFile } from './programs/written';
import { isWritten, plainWord, type ShellWord } from './steps';
import { isOpen } from './values';

/** A word of a command that names a file or folder, and what probably happens to it. */
export interface NamedFile {
  /** As it stands in the command, with the variables that are known put in. */
  word: string;
  /** Absolute, relative to the folder of the call, or beginning with "~". */
  path: string;
  does: FileOperation;
  /** Which file it is will be known only when the command runs. */
  isOpen: boolean;
  /** Maybe it is only read. */
  isGuess: boolean;
}

/** Their place says that they may be run. */
const SYSTEM_PROGRAM =
  /^\/(?:usr\/(?:local\/)?)?s?bin\/[\w.+-]+$|^[a-z]:[\\/](?:windows[\\/]system32|program files(?: \(x86\))?)[\\/].+\.exe$/i;

/** Options of many programs; the next word, or what follows "=", is what they write. */
const OUTPUT = behindOption(/^(?:-[oO]|--(?:output|out|outfile|output-document|directory-prefix))$/);
const OUTPUT_VALUE =
  /^(?:(?:of|--(?:output|out|outfile|output-document|directory|directory-prefix))=(?=.)|-[oO](?=\.\.|\/))/;

/** The files that a call names. A best-effort reading of its words. */
export function filesOf(call: Call): NamedFile[] {
  const { own, place, platform, program, redirects, row } = call;
  const does = deedOf(call);
  const texts = new Set(row.texts?.(own, platform === 'win32'));
  const written = [...redirects.filter(isWritten).map((word) => certain(word)), ...filesWritten(call, texts)].filter(
    ({ path, isGuess }) =>
      !isStream(path.text, platform) && !(isGuess && !isMoved(call) && !looksLikePath(path.text, platform)),
  );
  const isDone = new Set(written.map(({ path }) => path));
  const inputs = redirects.filter((word) => !isWritten(word) && !/&$|<</.test(word.sign));
  const named = [
    ...(SYSTEM_PROGRAM.test(program.text) ? [] : [program]),
    ...(row.opens === 'nothing' ? [] : own.filter((word) => !texts.has(word))),
    ...inputs,
  ];
  const all = [
    ...named.flatMap((word) => [...secretsWithin(word), ...(isDone.has(word) ? [] : filesAt(word, call, does))]),
    ...foundFor(call, does),
    ...written.map((file) => asNamed(file, platform)),
  ];
  // The paths are those of another system. Secrets may well be the same.
  if (call.isElsewhere)
    return all.filter(({ path }) => secretIn(path) !== null).map((file) => ({ ...file, isOpen: false }));
  const isLost = (file: NamedFile): boolean => place.isLost && !file.isGuess && !isAbsolute(file.path);
  return all.map((file) => ({ ...file, isOpen: file.isOpen || isLost(file) }));
}

/** Whether a plain name may lie outside of the workspace. */
const isMoved = ({ place }: Call): boolean => place.isLost || place.folders[0] !== '.';

/** What a word names, if it looks like a file or must be one. */
function filesAt(word: ShellWord, call: Call, does: FileOperation): NamedFile[] {
  const { platform, program } = call;
  const { text } = word;
  const path = withSecretNames(word);
  const isNamed =
    path !== text ||
    looksLikePath(text, platform) ||
    (isMoved(call) && does === 'write' && word !== program && !text.startsWith('-')) ||
    (does === 'delete' && CRITICAL_PATTERNS.test(text));
  if (!isNamed || word.output || isStream(text, platform)) return [];
  return [{ word: text, path, does, isOpen: isOpen(word, platform), isGuess: false }];
}

const secretsWithin = (word: ShellWord): NamedFile[] =>
  namesWithin(word)
    .map(withSecretNames)
    .filter((path) => secretIn(path) !== null)
    .map((path) => ({ word: word.text, path, does: 'read', isOpen: false, isGuess: false }));

/** What a program does with the files that it is given. */
const deedOf = ({ row, own }: Call): FileOperation => (editsInPlace(row, own) ? 'write' : (row.does ?? 'read'));

const editsInPlace = ({ inPlace }: Row, words: readonly ShellWord[]): boolean =>
  inPlace !== undefined && words.some(({ text }) => inPlace.test(text));

function filesWritten(call: Call, texts: ReadonlySet<ShellWord>): WrittenFile[] {
  const { own, platform, program, row } = call;
  const operands = own.filter((word) => !texts.has(word) && !isOption(word.text, platform === 'win32'));
  if (editsInPlace(row, own)) return operands.map((word) => certain(word));
  const attached = own.flatMap((word) => {
    const [option] = OUTPUT_VALUE.exec(word.text) ?? [];
    return option ? [{ ...certain(word, option), isGuess: true }] : [];
  });
  return [
    ...[...(row.writes?.(operands, own) ?? []), ...OUTPUT(operands, own), ...attached].filter(
      ({ word }) => !texts.has(word),
    ),
    ...(fits(row.fillsFolder, call) ? [{ word: program, path: plainWord('./'), isGuess: true }] : []),
  ];
}

/** Where a search looks for what is changed or deleted. */
function foundFor({ names }: Call, does: FileOperation): NamedFile[] {
  if (names === null || names === 'anywhere' || does === 'read') return [];
  return startsOf(names).map((word) => ({ word, path: word, does, isOpen: false, isGuess: false }));
}

/** The folders that a search is given. */
export function startsOf({ own }: Call): string[] {
  const texts = own.map(({ text }) => text).filter((text) => !/^-[HLPE]$/.test(text));
  const end = texts.findIndex((text) => /^[-(!]/.test(text));
  return texts.slice(0, end < 0 ? texts.length : end);
}

function asNamed({ word, path, isGuess }: WrittenFile, platform: string): NamedFile {
  const isUnknown = !isGuess && isOpen(path, platform);
  const named = path.output || /\$\(|`/.test(path.text) ? '.' : withSecretNames(path);
  return { word: word.text, path: named, does: 'write', isOpen: isUnknown, isGuess };
}

/** The null device, and what the program has open anyway. */
const isStream = (text: string, platform: string): boolean =>
  (platform === 'win32' ? /^nul:?$/i : /^\/dev\/(?:null|std(?:in|out|err))$/).test(text);

function looksLikePath(text: string, platform: string): boolean {
  if (text === '' || text.startsWith('-') || /^[a-z][a-z\d+.-]*:\/\//i.test(text)) return false;
  if (platform !== 'win32') return /^~|[/\\]|\.\./.test(text) || secretIn(text) !== null;
  // "/q", "/a:h" and "/s/q" are switches.
  if (/^\/[a-z]+(?::|$)|^(?:\/[a-z])+$/i.test(text)) return false;
  return /^(?:[a-z]:|~|%[a-z_]\w*%)|[/\\]|\.\./i.test(text) || secretIn(text) !== null;
}

/** An option that names what isn't looked at, and an address. */
const NO_FILE = /^(?:--(?:exclude(?:-dir)?|ignore)=|(?!file:)[a-z][a-z\d+.-]+:\/\/)/i;
const BEHIND_MARK =
  /(?:^(?:-[a-z](?=[.~/\\]|[a-z]:))?|[@=<,;+{])(?:file:\/\/(?:localhost)?(?:\/(?=[a-z]:))?)?["']?([^@=<,;+{}"']+)/gi;
/** In a text such as a message, less is a mark. */
const BEHIND_MARK_IN_TEXT = /[@<]["']?([^@<,;"']+)/g;

/** The files that a word names besides itself: `f=@a.txt;type=x`, `--post-file=a.txt`, `-Ta.txt`, `file:///a`, `~/a:/b`. */
export function namesWithin({ text, live }: ShellWord): ShellWord[] {
  if (NO_FILE.test(text)) return [];
  const found = text.matchAll(/\s/.test(text) ? BEHIND_MARK_IN_TEXT : BEHIND_MARK);
  return [...found].flatMap(({ index, 0: whole, 1: behind = '' }) => {
    const start = index + whole.length - behind.length;
    const name = behind.replace(/(?<!^[a-z]):.*$/is, '').trimEnd();
    return name === text ? [] : [{ text: name, live: live.slice(start, start + name.length) }];
  });
}

/** With secret names in the place of wildcards that begin with "." and fit them. */
function withSecretNames({ text, live }: ShellWord): string {
  let at = 0;
  return text
    .split(/([/\\])/)
    .map((part) => {
      const partLive = live.slice(at, at + part.length);
      at += part.length;
      return part.startsWith('.') && /[*?[{]/.test(partLive) ? (secretNameFitting(part, partLive) ?? part) : part;
    })
    .join('');
}
