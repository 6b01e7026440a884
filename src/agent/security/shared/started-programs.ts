import { ASSIGNMENT, normalizeProgramName, WRAPPERS } from './command-safety';
import { placeOfAction } from './general-options';
import type { ShellCommand, ShellWord } from './shell-line';

/** A program that a command starts, with the words behind it up to the next one. */
export interface StartedProgram {
  name: string;
  program: ShellWord;
  words: ShellWord[];
}

const NO_VALUES = /(?!)/;
const each = (names: string, options = NO_VALUES): [string, RegExp][] =>
  names.split(' ').map((name) => [name, options]);

/** What starts the program behind it, with its options that take the next word as value. */
export const STARTERS: ReadonlyMap<string, RegExp> = new Map([
  ...WRAPPERS,
  ...each('setsid command builtin busybox start'),
  // Words of the shell itself.
  ...each('if then elif else while until do ! {'),
  ...each('exec', /^-a$/),
  ...each('timeout', /^-[ks]$|^--(?:signal|kill-after)$/),
  ...each('stdbuf', /^-[ioe]$/),
  ...each('ionice', /^-[cn]$/),
  ...each('xargs', /^-[a-zA-Z0-9]*[adEILnPRSs]$|^--(?:arg-file|delimiter|max-args|max-chars|max-lines|max-procs)$/),
  ...each('parallel', /^-[jNnI]$|^--jobs$/),
]);

export const EXECUTES = /^(?:-exec(?:dir)?|-ok(?:dir)?|-[xX]|--exec(?:-batch)?)$/;

/** The first program of a command, and those behind `env`, `xargs`, `find -exec` and their like. */
export function startedPrograms({ words }: Pick<ShellCommand, 'words'>): StartedProgram[] {
  const given = words.filter(({ redirect }) => !redirect);
  const places = placesIn(given);
  return places.map((place, i) => {
    const program = given[place]!;
    return { name: normalizeProgramName(program.text), program, words: given.slice(place + 1, places[i + 1]) };
  });
}

function placesIn(words: readonly ShellWord[]): number[] {
  const places: number[] = [];
  for (let at = 0; at < words.length; at++) {
    if (ASSIGNMENT.test(words[at]!.text)) continue;
    places.push(at);
    const name = normalizeProgramName(words[at]!.text);
    if (/^(?:find|fd)$/.test(name)) {
      const executed = words.flatMap(({ text }, i) =>
        i > at && i + 1 < words.length && EXECUTES.test(text) ? [i + 1] : [],
      );
      return [...places, ...executed];
    }
    const takesValue = STARTERS.get(name);
    if (!takesValue) break;
    while (words[at + 1]?.text.startsWith('-')) at += takesValue.test(words[at + 1]!.text) ? 2 : 1;
    // Its first word is a time.
    if (name === 'timeout') at++;
  }
  return places;
}

/** They start the program that stands behind them, or behind a word of their own. */
const RUNS_OTHERS = new RegExp(
  '^(?:(?:npx|bunx|pnpx|uvx|cross-env|dotenv|caffeinate|unbuffer|strace|ltrace|valgrind|gdb|flock|unshare|systemd-run|arch|setarch|' +
    'chroot|taskset|chrt|prlimit|runuser|firejail|xvfb-run|coproc|noglob|nocorrect|gtimeout|gtime|hyperfine|entr|watchexec|nodemon|' +
    'chronic|sem|screen|nix-shell|proxychains4?)|' +
    '(?:uv|poetry|pipenv|conda|mamba|pdm|pixi|hatch|rye|pipx|op|doppler|infisical|dotenvx|volta|devbox) run|' +
    '(?:bundle|npm|pnpm|yarn|bun|direnv|mise|asdf|nvm|fnm|rbenv|pyenv|aws-vault) (?:exec|x|dlx)|' +
    'tmux (?:new|new-session|neww|new-window|splitw|split-window))(?: |$)',
);
/** Their first word is a file, a folder, a number or a name. */
const TAKES_WORD = /^(?:flock|chroot|taskset|chrt|setarch|gtimeout|direnv|nvm|aws-vault)$/;

export function runsOthers({ name, words }: StartedProgram): boolean {
  const texts = words.map(({ text }) => text);
  return RUNS_OTHERS.test(`${name} ${texts[placeOfAction(texts)]}`);
}

const MAX_PROGRAMS = 50;

/** Also those behind programs whose options nobody knows. */
export function allStartedPrograms(command: Pick<ShellCommand, 'words'>): StartedProgram[] {
  const all = startedPrograms(command);
  const known = new Set(all.map(({ program }) => program));
  for (const outer of all) {
    if (!runsOthers(outer) || all.length > MAX_PROGRAMS) continue;
    const behind = placesBehind(outer).flatMap((at) => startedPrograms({ words: outer.words.slice(at) }));
    for (const inner of behind) {
      if (!known.has(inner.program)) all.push(inner);
      known.add(inner.program);
    }
  }
  return all;
}

/** Where the program may stand: what follows an option is its value, or the program already. */
function placesBehind({ name, words }: StartedProgram): number[] {
  const isOption = (text = ''): boolean => /^-[^=]+$/.test(text) && text !== '--';
  const own = Number(!RUNS_OTHERS.test(name)) + Number(TAKES_WORD.test(name));
  const places = words
    .flatMap(({ text }, at) => (text.startsWith('-') || ASSIGNMENT.test(text) ? [] : [at]))
    .slice(own);
  const sure = places.findIndex((at) => !isOption(words[at - 1]?.text));
  return sure < 0 ? places : places.slice(0, sure + 1);
}
