import { stat } from 'node:fs/promises';
import { resolve } from 'node:path';
import { nameSet } from '../../shared/program-words';
import { secretIn } from '../../shared/secret-files';
import { holdsCommands, isShell, parseShellLine, type ShellCommand } from '../../shared/shell-line';
import { EXECUTES, type StartedProgram, startedPrograms } from '../../shared/started-programs';
import { isAnyHidden, type Sight, secretsBelow } from './sight';
import { wholeAnswer } from './whole-answer';
import { filesFitting, hasWildcard, MAX_NAMES } from './wildcards';
import { readsSecretsByPattern } from './windows-patterns';
import { withoutVariables } from './words';

const LIMIT_MS = 5000;

/** They don't look into the files that they get. */
const ONLY_NAMES = nameSet(
  'ls stat du chmod chown touch echo printf basename dirname realpath readlink test mkdir git',
);
/** They take whole folders along, some to another machine. */
const PACKS = /^(?:tar|zip|7za?|cpio|pax|compress-archive|aws|gsutil|rclone|ossutil|coscli|s3cmd|mc)$/;
const COPIES = /^(?:rsync|scp)$/;

interface PassedOn {
  commands: readonly ShellCommand[];
  /** Those that only read, as they may run. */
  parts: readonly (string | null)[];
  /** Where each works. */
  folders: readonly string[];
  env: NodeJS.ProcessEnv;
  sight: Sight;
  /** A command by itself as it may run; null when it could do more than read. */
  judge(command: ShellCommand, folder: string): Promise<string | null>;
}

/** Whether a line gives secrets to a program without naming them: as what another one has found, or with a whole folder. */
export async function passesSecretsOn(line: PassedOn): Promise<boolean> {
  const { sight } = line;
  const isWindows = sight.platform === 'win32';
  for (const [at, command] of line.commands.entries()) {
    const folder = line.folders[at]!;
    const commands = commandsIn(command, sight.platform);
    const started = commands.flatMap(startedPrograms);
    const fits = isWindows
      ? readsSecretsByPattern(commands, folder, sight)
      : readsSecretsByWildcard(started, folder, sight);
    if (await fits) return true;
    const source = isWindows ? null : await sourceOfNames(line, at, startedPrograms(command));
    if (source && (await findsSecrets(source, folder, line))) return true;
    for (const program of started) if (await packsSecrets(program, folder, line)) return true;
  }
  return false;
}

/** A command, or those that it gives to a shell. */
function commandsIn(command: ShellCommand, platform: string): ShellCommand[] {
  const [shell] = startedPrograms(command);
  const texts = shell && isShell(shell.name) ? shell.words.filter(({ text }) => holdsCommands(text)) : [];
  return texts.length > 0 ? texts.flatMap(({ text }) => parseShellLine(text, platform).commands) : [command];
}

/** "base64 ~/.docker/*" */
async function readsSecretsByWildcard(
  started: readonly StartedProgram[],
  folder: string,
  sight: Sight,
): Promise<boolean> {
  const readers = started.filter(({ name }) => !ONLY_NAMES.has(name));
  for (const written of readers.flatMap(({ words }) => words)) {
    const word = withoutVariables(written, { homeDir: sight.homeDir, folder });
    const names = word && hasWildcard(word) ? await filesFitting(word, folder) : [];
    if (!names || (await isAnyHidden(names, folder, sight))) return true;
  }
  return false;
}

/** The command that gives a program the names of the files which it reads. */
async function sourceOfNames(line: PassedOn, at: number, started: readonly StartedProgram[]): Promise<string | null> {
  const { commands, parts, folders } = line;
  const reads = started.slice(1).some(({ name }) => !ONLY_NAMES.has(name));
  if (reads && started[0]!.name === 'find') {
    const { words } = commands[at]!;
    const search = words.slice(
      0,
      words.findIndex(({ text }) => EXECUTES.test(text)),
    );
    const found = await line.judge({ words: search, end: '', depth: 0 }, folders[at]!);
    return found && `${found} -print0`;
  }
  if (reads && started[0]!.name === 'xargs') {
    let first = at;
    while (commands[first - 1]?.end === '|') first--;
    const before = parts.slice(first, at);
    return before.length > 0 && !before.includes(null) ? before.join(' | ') : null;
  }
  // "cat $(find .)"
  const user = commands[at - 1];
  const isSubstitution = user?.end === '(' && user.words.at(-1)?.text.endsWith('$');
  return isSubstitution && !ONLY_NAMES.has(startedPrograms(user)[0]?.name ?? '') ? parts[at]! : null;
}

async function findsSecrets(source: string, folder: string, { env, sight }: PassedOn): Promise<boolean> {
  const found = await wholeAnswer('sh', ['-c', source], { cwd: folder, env, timeoutMs: LIMIT_MS });
  if (!found) return true;
  const names = [...new Set(found.out.split(/[\0\s]+/).filter(Boolean))];
  // Of so many, links and the user's rules are left aside.
  return isAnyHidden(names.length > MAX_NAMES ? names.filter((name) => secretIn(name)) : names, folder, sight);
}

async function packsSecrets({ name, words }: StartedProgram, folder: string, line: PassedOn): Promise<boolean> {
  const texts = words.map(({ text }) => text);
  // Its first word needs no dash.
  const unpacks =
    /^-?\w*[xt]/.test(texts[0] ?? '') || texts.some((text) => /^-\w*[xt]|^--(?:extract|get|list)$/.test(text));
  const leaves = COPIES.test(name) && texts.some((text) => /^[\w.@-]+:/.test(text));
  if (!(PACKS.test(name) || leaves) || (name === 'tar' && unpacks)) return false;
  const excluded = texts.some((text) => /^-(?:-exclude|x$)/.test(text)) ? texts.join(' ') : '';
  let base = folder;
  for (const [at, text] of texts.entries()) {
    const place = resolve(base, text.replace(/^~(?=\/|$)/, line.sight.homeDir));
    const isBase = /^(?:-C|--directory)$/.test(texts[at - 1] ?? '');
    if (isBase) base = place;
    const isPacked = !isBase && !text.startsWith('-') && (await stat(place).catch(() => null))?.isDirectory();
    const secrets = isPacked ? await secretsBelow(place, false, line.env, line.sight) : [];
    if (!secrets || secrets.some((secret) => !excluded.includes(secret.place))) return true;
  }
  return false;
}
