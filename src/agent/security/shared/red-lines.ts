import { ASSIGNMENT, normalizeProgramName } from './command-safety';
import { isShell, readShellLine, type ShellCommand } from './shell-line';

const set = (names: string): ReadonlySet<string> => new Set(names.split(' '));

const DELETES = set('rm rmdir unlink shred srm del erase rd ri remove-item clear-recyclebin');
const ELEVATES = set('sudo doas su pkexec run0 runas gsudo');
/** They start a program that stands somewhere behind them; the last ones are words of the shell itself. */
const STARTERS = set(
  'env nohup nice time timeout xargs parallel watch setsid stdbuf ionice busybox command exec builtin eval find fd npx ' +
    'if then elif else while until do ! { start',
);
const INTERPRETERS = set('python python3 node perl ruby php');

/** Options that take the next word, so that it isn't taken for the sub-command. */
const VALUED = /^(?:-[CcwH]|--(?:git-dir|work-tree|namespace|config-env|prefix|cwd|filter|workspace|context|host))$/;

const GIT = set('push rebase reset clean restore rm');
const PUBLISHES = new RegExp(
  '^(?:(?:npm|pnpm|yarn|bun|cargo|poetry|uv|flit|hatch|vsce|ovsx|lerna|changeset) publish|(?:docker|podman|gem) push|' +
    'twine upload|gh release)$',
);
const INSTALLS_FOR_ALL = new RegExp(
  '^(?:(?:brew|port|apt|apt-get|dnf|yum|apk|zypper|snap|choco|winget|scoop|gem|pipx|cargo|go|uv|pip3?) (?:install|add|tool)|' +
    'pacman -S\\w*|yarn global)$',
);

/**
 * Whether a command belongs to those that are asked for whatever is granted: it deletes, throws work away, acts as
 * administrator, installs for the whole system, publishes, or runs what comes out of another program.
 */
export function isRedLineCommand(command: string, platform = 'linux'): boolean {
  const { commands, understood, text } = readShellLine(command, platform);
  if (understood) return commands.some((part, at) => isRed(part, commands[at - 1]?.end === '|', platform));
  const words = text.match(/[^\s'"`$(){}|;&<>]+/g) ?? [];
  const names = words.map(normalizeProgramName);
  const runsOutput = words.some(isShell) && names.some((name) => /^(?:curl|wget|iwr|irm|base64)$/.test(name));
  return runsOutput || words.some((_, at) => isRedCall(words, at));
}

function isRed({ words }: ShellCommand, isPipedInto: boolean, platform: string): boolean {
  const texts = words.filter(({ redirect }) => !redirect).map(({ text }) => text);
  const first = texts.findIndex((text) => !ASSIGNMENT.test(text));
  if (first < 0) return false;
  const name = normalizeProgramName(texts[first]);
  const isFile = (text = '-'): boolean => !text.startsWith('-');
  if (isPipedInto && (isShell(name) || (INTERPRETERS.has(name) && !isFile(texts[first + 1])))) return true;
  if (!STARTERS.has(name) && !isShell(name)) return isRedCall(texts, first);
  return (
    texts.some((text, at) => isRedCall(texts, at) || text === '-delete') ||
    texts.some((text) => /\s/.test(text) && isRedLineCommand(text, platform))
  );
}

/** Whether the program at one place of a line's words is a red line. Looks no further than at its first words. */
function isRedCall(line: readonly string[], start: number): boolean {
  const name = normalizeProgramName(line[start]);
  if (DELETES.has(name) || ELEVATES.has(name)) return true;
  const words = line.slice(start, start + 30);
  let next = 1;
  while (words[next]?.startsWith('-') && !/^-S/.test(words[next]!)) next += VALUED.test(words[next]!) ? 2 : 1;
  const action = words[next] ?? '';
  if (name === 'git') return GIT.has(action) || (action === 'checkout' && checksOutPaths(words.slice(next + 1)));
  if (/^(?:npm|pnpm|bun)$/.test(name) && words.some((word) => /^(?:-g|--global|--location=global)$/.test(word))) {
    return true;
  }
  if (/^python3?$/.test(name) && words[1] === '-m') return isRedCall(words, 2);
  // With a path it is the one of a project's own environment.
  return PUBLISHES.test(`${name} ${action}`) || INSTALLS_FOR_ALL.test(`${words[0]} ${action}`);
}

/** Files lose their changes; branches don't. Names such as Makefile and README are files. */
function checksOutPaths(words: readonly string[]): boolean {
  const names = words.filter((word) => !word.startsWith('-'));
  if (words.some((word) => /^(?:-[bBt]|--(?:orphan|track|detach))$/.test(word))) return false;
  return (
    names.length > 1 ||
    words.some((word) => /^(?:--|-[fp]|--(?:force|ours|theirs|patch|pathspec-from-file.*))$/.test(word)) ||
    names.some((name) => name !== 'HEAD' && /[.*:]|^[A-Z][A-Za-z]+$/.test(name))
  );
}
