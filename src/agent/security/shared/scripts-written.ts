import { normalizeProgramName } from './command-safety';
import { type Environment, parseSettledLine } from './settled-line';
import { isShell, isWritten, type ShellCommand } from './shell-line';
import { startedPrograms } from './started-programs';

export const INTERPRETERS = /^(?:python[\d.]*|node|perl|ruby|php|lua|tclsh|rscript|osascript|tsx|ts-node)$/;
/** What they are given comes out as it is. */
const PASSES_TEXT = /^(?:echo|printf|cat|tee)$/;
/** As a script that nobody can read beforehand. */
const UNREAD = 'cat | sh';

const nameOf = (path = ''): string => path.replace(/^.*[\\/]/s, '');

/**
 * A line that writes a script and runs it, with that script behind it: `echo 'cat a' > x.sh; sh x.sh` does what `cat a`
 * does. Other lines stay as they are.
 */
export function withScriptsWritten(line: string, platform: string, env: Environment): string {
  const scripts = new Map<string, string | null>();
  const run = new Set<string>();
  let text: string | null = '';
  for (const command of parseSettledLine(line, platform, env).commands) {
    for (const { runner, file } of filesRun(command)) {
      const script = scripts.get(file);
      if (script !== undefined) run.add(script === null ? UNREAD : asCommands(script, runner));
    }
    const own = textOf(command);
    text = joined(text, own);
    for (const file of filesOf(command)) scripts.set(file, joined(scripts.has(file) ? scripts.get(file)! : '', text));
    if (command.end !== '|') text = '';
  }
  // A script may write the next one.
  return [line, ...[...run].map((script) => withScriptsWritten(script, platform, env))].join('\n');
}

const joined = (one: string | null, other: string | null): string | null =>
  one === null || other === null ? null : one + other;

/** The files that a command runs, by their names without a folder. */
function filesRun(command: ShellCommand): { runner: string; file: string }[] {
  const input = command.words.find(({ redirect }) => redirect === '<');
  return startedPrograms(command).map(({ name, program, words }) => {
    const isRunner = isShell(name) || INTERPRETERS.test(name) || /^(?:source|\.|call)$/.test(name);
    if (!isRunner) return { runner: '', file: nameOf(program.text) };
    return { runner: name, file: nameOf((words.find(({ text }) => !text.startsWith('-')) ?? input)?.text) };
  });
}

/** What a command puts out, as far as it stands in the line. null: it comes from elsewhere. */
function textOf(command: ShellCommand): string | null {
  const [program, ...others] = startedPrograms(command);
  if (!program || others.length > 0 || !PASSES_TEXT.test(program.name)) return null;
  // The word that ends a document stands in it, too.
  const documents = command.words.flatMap(
    ({ document, redirect, text }) => document?.replace(/(?:^|\n).*$/, '') ?? (redirect === '<<<' ? text : []),
  );
  const words = program.words.map(({ text }) => text).filter((text) => !text.startsWith('-'));
  if (/^(?:echo|printf)$/.test(program.name)) return `${words.join(' ').replaceAll('\\n', '\n')}\n`;
  return program.name === 'cat' && words.length > 0 ? null : `${documents.join('\n')}\n`;
}

/** The files that get it. */
function filesOf(command: ShellCommand): string[] {
  const copied = startedPrograms(command).flatMap(({ name, words }) => (name === 'tee' ? words : []));
  return [...command.words.filter(isWritten), ...copied].map(({ text }) => nameOf(text));
}

function asCommands(script: string, runner: string): string {
  const named = /^#!.{0,100}?([\w.]+)$/m.exec(script)?.[1];
  const language = [runner, normalizeProgramName(named)].find((name) => INTERPRETERS.test(name));
  return language ? `${language} <<'==='\n${script}\n===` : script;
}
