import { below, workingFolders } from './command-folder';
import { ASSIGNMENT, normalizeProgramName } from './command-safety';
import { placeOfAction } from './general-options';
import { type Environment, parseSettledLine } from './settled-line';
import { hasSubstitution, holdsCommands, isShell, type ShellCommand } from './shell-line';
import { allStartedPrograms, type StartedProgram, startedPrograms } from './started-programs';

/** A command of a line, at whatever depth. */
export interface CommandWithin {
  command: ShellCommand;
  started: StartedProgram[];
  /** Where it may run, as seen from where the line begins: a change of folder may fail, and the line goes on. */
  folders: string[];
  /** The line has gone to a folder that nobody can tell beforehand. */
  isAnywhere: boolean;
}

const MAX_DEPTH = 5;
/** Besides shells: they run what they get as a text. */
const RUNS_TEXT = /^(?:eval|trap|watch|parallel|script|su|forfiles|iex|invoke-expression)$/;

/** All commands that a line runs, also those in the texts that shells get and in substitutions. null: too deep, or too long. */
export function commandsWithin(
  line: string,
  platform: string,
  env: Environment,
  start = '.',
  depth = 0,
): CommandWithin[] | null {
  const parsed = parseSettledLine(line, platform, env);
  if (parsed.isTooLong || depth > MAX_DEPTH) return null;
  const { commands } = parsed;
  const working = workingFolders(commands, platform);
  const all: CommandWithin[] = [];
  for (const [at, command] of commands.entries()) {
    const started = startedPrograms(command);
    const folders = placesFor(
      at,
      commands,
      working.map(({ path }) => below(start, path)),
    );
    all.push({ command, started, folders, isAnywhere: working[at]!.isOpen });
    const runsTexts = started.some(({ name, words }) => {
      const isCall = /^(?:npx|npm|pnpm|yarn)$/.test(name) && words.some(({ text }) => /^(?:-c|--call)$/.test(text));
      return isShell(name) || RUNS_TEXT.test(name) || isCall;
    });
    const joined = started.find(({ name }) => name === 'eval')?.words.map(({ text }) => text) ?? [];
    const texts = command.words.filter((word) => hasSubstitution(word) || (runsTexts && holdsCommands(word.text)));
    for (const text of [...texts.map((word) => word.text), ...(joined.length > 1 ? [joined.join(' ')] : [])]) {
      const inner = commandsWithin(text, platform, env, folders[0], depth + 1);
      if (!inner) return null;
      all.push(...inner);
    }
  }
  return all;
}

/** The folder that the line has changed to, and those before it where a change that failed wouldn't end the line. */
function placesFor(at: number, commands: readonly ShellCommand[], folders: readonly string[]): string[] {
  const places = [folders[at]!];
  let isSure = true;
  for (let before = at - 1; before >= 0; before--) {
    isSure &&= /^(?:&&|\|)$/.test(commands[before]!.end);
    if (!isSure && !places.includes(folders[before]!)) places.push(folders[before]!);
  }
  return places;
}

/**
 * How rules may name a command: as it starts each of its programs, without their paths, and without the options that stand
 * before what they are to do.
 */
export function formsOf({ command }: CommandWithin): string[] {
  const all = command.words.filter(({ redirect }) => !redirect).map(({ text }) => text);
  const first = all.findIndex((text) => !ASSIGNMENT.test(text));
  const whole = [normalizeProgramName(all[first]), ...all.slice(first + 1)].join(' ');
  const forms = allStartedPrograms(command).flatMap(({ name, words }) => {
    const texts = words.map(({ text }) => text);
    return [texts, texts.slice(placeOfAction(texts))].map((rest) => [name, ...rest].join(' '));
  });
  return [...new Set([whole, ...forms])];
}
