import { pathsOfLine, READS_TEXT } from './command-paths';
import { ASSIGNMENT, normalizeProgramName } from './command-safety';
import { changesDatabase, deploys } from './deploying-calls';
import { ASKS_DATABASE, destroys, hasCommands } from './destroying-calls';
import { placeOfAction } from './general-options';
import { DELETING, nameSet } from './program-words';
import { INTERPRETERS } from './scripts-written';
import { type Environment, isOpen, parseSettledLine } from './settled-line';
import { hasSubstitution, isShell, type ShellCommand, type ShellWord } from './shell-line';
import { allStartedPrograms, STARTERS, type StartedProgram, startedPrograms } from './started-programs';

const ELEVATES = nameSet('sudo doas su pkexec run0 runas gsudo');
/** They run a text of PowerShell, most often one that was just downloaded. */
const RUNS_TEXT = nameSet('iex invoke-expression');
/** Others that start a program which stands somewhere behind them. */
const MAY_START = nameSet('watch eval find fd forfiles npx bunx trap');
/** The option behind which a script stands, or a module's name. */
const GIVES_SCRIPT = /^-[cemprnE]$/;

/** Calls with which scripts delete files. */
const DELETES_BY_SCRIPT =
  /\b(?:rmtree|remove_tree|removedirs|rimraf|unlink(?:Sync)?|(?:rm(?:dir)?|remove)Sync|rm_rf?|(?:os|fs|promises)\.(?:remove|rm|rmdir)|File\.delete|to delete)\b|['"]rm[ '"]/;
const DOWNLOADS = /^(?:curl|wget|aria2c|iwr|invoke-webrequest)$/;

const GIT = nameSet(
  'push send-pack http-push send-email rebase reset clean restore rm filter-branch filter-repo update-ref prune read-tree ' +
    'checkout-index',
);
const THROWS_AWAY = /^(?:stash (?:drop|clear)|reflog (?:expire|delete))$/;
const THROWS_AWAY_BY_FORCE = /^(?:switch |branch |checkout |(?:worktree remove|submodule (?:update|deinit))$)/;
const FORCES = /^(?:--force|--discard-changes|-(?=[a-z]*[BDMCf])[a-zA-Z]+)$/;
const REBASES = /^(?:-[a-z]*r|--rebase(?:=(?!false$).*)?)$/;
/** The target loses what the source doesn't have, or the other way round. */
const MIRRORS = /^(?:--(?:delete|remove-source-files)|\/(?:mir|purge|move?)$)/i;
const PUBLISHES = new RegExp(
  '^(?:(?:npm|pnpm|yarn|bun|cargo|poetry|uv|flit|hatch|vsce|ovsx|lerna|changeset) publish|(?:docker|podman|gem) push|' +
    'twine upload|(?:npm|pnpm) (?:unpublish|deprecate|owner|access|dist-tag)|yarn npm (?:publish|tag)|' +
    'semantic-release|(?:gradle|gradlew) publish|mvn deploy|' +
    '(?:gh|glab) (?:release(?! (?:list|ls|view|download)(?: |$))|gist create|[pm]r merge))(?: |$)',
);
const INSTALLS_FOR_ALL = new RegExp(
  '^(?:(?:brew|port|apt|apt-get|dnf|yum|apk|zypper|snap|choco|winget|scoop|gem|pipx|cargo|go|uv|pip3?|conda|mamba|flatpak|mas|' +
    'volta|nvm|fnm|asdf|sdk) (?:install|add|tool)|rustup (?:update|default|toolchain)|corepack enable|(?:yarn|composer) global|' +
    '(?:brew|port|apt|apt-get|dnf|yum|apk|zypper|choco|winget|scoop|snap) (?:upgrade|uninstall|remove|purge)|pacman -S\\w*)$',
  'i',
);

const PACKAGERS = nameSet('npm pnpm bun deno composer dotnet uv mise code');
const FOR_ALL = /^(?:-g|--global|--location=global|--system|--install-extension)$/;
/** They send something to other people, or do it at another time. */
const SENDS_OR_WAITS = nameSet('sendmail mail mailx mutt msmtp at batch');
/** They install, stop or set up what the whole system uses. */
const CHANGES_SYSTEM =
  /^(?:(?:dpkg|rpm) (?:.* )?(?:-\w*[iUer]|--install|--remove|--purge)|msiexec|installer|halt|poweroff|init \d|telinit|(?:systemctl|service|launchctl|sc) (?:.* )?(?:start|stop|restart|enable|disable|mask|load|unload|remove|bootout|bootstrap|delete|config)|networksetup -set\w+|defaults (?:write|delete)|pmset (?!-g)\S+|sysctl -w|schtasks \/(?:create|delete|change)|(?:docker|podman) (?:rm|rmi|system reset))(?![\w-])/i;

/**
 * Whether a command belongs to those that are asked for whatever is granted: it deletes, throws work away, acts as
 * administrator, installs for the whole system, publishes, or runs what comes out of another program. So does one of which
 * nobody can tell beforehand what it starts or which file it writes, and one that is too long to be judged.
 */
export function isRedLineCommand(command: string, platform = 'linux', env: Environment = {}): boolean {
  const line = parseSettledLine(command, platform, env);
  const { commands, understood, text } = line;
  if (line.isTooLong) return true;
  const started = commands.flatMap(allStartedPrograms);
  if (started.some((program) => runsUnknown(program, platform) || sendsUnknown(program, platform))) return true;
  if (pathsOfLine(line, platform, env).some((path) => path.isOpen && path.operation !== 'read')) return true;
  if (commands.some((part, at) => commands[at - 1]?.end === '|' && runsInput(part))) return true;
  if (started.some(hasOwnScript) && DELETES_BY_SCRIPT.test(command)) return true;
  if (runsDownload(commands)) return true;
  if (understood) return commands.some((part) => isRed(part, platform, env));
  const words = text.match(/[^\s'"`$(){}|;&<>]+/g) ?? [];
  const names = words.map(normalizeProgramName);
  const runsTexts = words.some(isShell) || started.some((program) => readsCommands(program) || getsScript(program));
  const runsOutput = runsTexts && names.some((name) => /^(?:curl|wget|iwr|irm|base64)$/.test(name));
  return runsOutput || words.some((_, at) => isRedCall(words, at));
}

function isRed({ words }: ShellCommand, platform: string, env: Environment): boolean {
  const texts = words.filter(({ redirect }) => !redirect || redirect === '<<<').map(({ text }) => text);
  const first = texts.findIndex((text) => !ASSIGNMENT.test(text));
  if (first < 0) return false;
  const name = normalizeProgramName(texts[first]);
  if (ASKS_DATABASE.test(name) && words.some(({ redirect }) => redirect === '<')) return true;
  const startsOthers =
    STARTERS.has(name) ||
    MAY_START.has(name) ||
    isShell(name) ||
    (name === 'git' && texts.includes('foreach')) ||
    (/^(?:docker|podman|docker-compose|kubectl|oc)$/.test(name) && /^(?:exec|run)$/m.test(texts.join('\n'))) ||
    (/^(?:npm|pnpm|yarn|bun)$/.test(name) && /^(?:exec|dlx|x)$/.test(texts[first + 1] ?? ''));
  if (!startsOthers)
    return (
      isRedCall(texts, first) ||
      allStartedPrograms({ words })
        .slice(1)
        .some((inner) => isRedProgram(inner, platform, env))
    );
  return (
    texts.some((text, at) => isRedCall(texts, at) || text === '-delete') ||
    texts.some((text) => /\s/.test(text) && isRedLineCommand(text, platform, env))
  );
}

/** Whether a program that another one starts is a red line. Some get it as a text. */
function isRedProgram({ program: { text }, words }: StartedProgram, platform: string, env: Environment): boolean {
  return /\s/.test(text)
    ? isRedLineCommand(text, platform, env)
    : isRedCall([text, ...words.map((word) => word.text)], 0);
}

/** Whether what is piped into a command is run. */
function runsInput(command: ShellCommand): boolean {
  const started = startedPrograms(command);
  const takesNames = /^(?:xargs|parallel)$/.test(started[0]?.name ?? '');
  if (takesNames && started.length === 1) return started[0]!.name === 'parallel';
  // Many programs start the one that stands behind them, be it in quotes.
  const mayStart = !takesNames && !READS_TEXT.test(started[0]?.name ?? '');
  if (mayStart && command.words.some(({ text }) => isShell(text.split(/\s/, 1)[0]!))) return true;
  return started.some((program) => {
    const { name, words } = program;
    // What it does comes with the names.
    if (takesNames && hasCommands(name) && words.length === 0) return true;
    // Of a shell that gets names, only a script that is nothing but such a name.
    if (takesNames) return isShell(name) && words[0]?.text === '-c' && !/\s/.test(words[1]?.text ?? '');
    return isShell(name) || readsScript(program) || readsCommands(program);
  });
}

/** Whether a language is given no script but its input. */
function readsScript({ name, words }: StartedProgram): boolean {
  if (/^(?:at|batch|crontab)$/.test(name)) return true;
  if (/^(?:deno|bun)$/.test(name)) return words.some(({ text }) => text === '-');
  if (/^(?:g?awk|sed|make)$/.test(name))
    return / -\w*f ?(?:-|\/dev\/stdin)(?: |$)/.test(` ${words.map(({ text }) => text).join(' ')}`);
  if (!INTERPRETERS.test(name)) return false;
  const first = words.find(({ text }) => !/^-[a-zA-Z]?$/.test(text) || GIVES_SCRIPT.test(text));
  return !first || /^\/(?:dev|proc)\//.test(first.text);
}

/** Whether a language gets a script that stands in the line itself. */
export const hasOwnScript = (program: StartedProgram): boolean =>
  (INTERPRETERS.test(program.name) || /^(?:deno|bun)$/.test(program.name)) &&
  (readsScript(program) ||
    program.words.some(({ text }) => /^(?:-[a-zA-Z]*[ceEpr]|(?:--)?eval)$|^-\w*[ceE].*[\s('"$<]/.test(text)));

/** Whether a file is run whose name an earlier download has given or got: `curl -o x.sh … && sh x.sh`. */
function runsDownload(commands: readonly ShellCommand[]): boolean {
  const nameOf = (text = ''): string => text.replace(/[?#].*$/s, '').replace(/^.*[\\/=]/s, '');
  const got = new Set<string>();
  return commands.some((command) => {
    const started = allStartedPrograms(command);
    if (started.some(({ name }) => DOWNLOADS.test(name))) for (const { text } of command.words) got.add(nameOf(text));
    return started.some(({ name, program, words }) => {
      const runsFile = isShell(name) || INTERPRETERS.test(name) || /^(?:source|\.)$/.test(name);
      const file = nameOf(runsFile ? words.find(({ text }) => !text.startsWith('-'))?.text : program.text);
      return file !== '' && !DOWNLOADS.test(file) && got.has(file);
    });
  });
}

/** Whether a script comes out of another program: `python3 -c "$(…)"`, `python3 <(…)`. */
function getsScript({ name, words }: StartedProgram): boolean {
  const script = words.find(({ text }) => !text.startsWith('-'));
  return INTERPRETERS.test(name) && (!script || hasSubstitution(script));
}

/** Whether a program of the shell itself runs what it is given, or what comes out of another one. */
function readsCommands({ name, words: [file] }: StartedProgram): boolean {
  return name === 'eval' || (/^(?:source|\.)$/.test(name) && /^$|^\/(?:dev|proc)\//.test(file?.text ?? ''));
}

/** Whether text that nobody has seen yet becomes a program: what `eval` finds in a variable, a script made on the way, or another name. */
function runsUnknown({ name, program, words }: StartedProgram, platform: string): boolean {
  const action = words[placeOfAction(words.map(({ text }) => text))];
  if (hasCommands(name) && action && isOpen(action, platform)) return true;
  if (name === 'alias' && words.some(({ text }) => text.includes('='))) return true;
  const isVariable = (word: ShellWord): boolean => isOpen(word, platform) && !hasSubstitution(word);
  const isEncoded = /^(?:powershell|pwsh)$/.test(name) && words.some(({ text }) => /^[-/]e(?:c|nc\w*)?$/i.test(text));
  return isEncoded || isOpen(program, platform) || (name === 'eval' && words.some(isVariable));
}

/** Whether a file is sent away of which nobody can tell beforehand which one it is: it may hold secrets. */
function sendsUnknown({ name, words }: StartedProgram, platform: string): boolean {
  const isSent = ({ text }: ShellWord, at: number): boolean =>
    /^(?:-\w)?[@<]|=[@<]|^--(?:upload|post|body)-file=/.test(text) ||
    /^(?:-[a-zA-Z]*T|--(?:upload|post|body)-file)$/.test(words[at - 1]?.text ?? '');
  return (
    DOWNLOADS.test(name) &&
    words.some((word, at) => isSent(word, at) && (isOpen(word, platform) || word.text.includes('{}')))
  );
}

/** Whether the program at one place of a line's words is a red line. Looks no further than at its first words. */
function isRedCall(line: readonly string[], start: number): boolean {
  const name = normalizeProgramName(line[start]);
  if (DELETING.has(name) || ELEVATES.has(name) || RUNS_TEXT.has(name) || SENDS_OR_WAITS.has(name)) return true;
  const words = line.slice(start, start + 30);
  if (name === 'crontab') return !words.includes('-l');
  if (/^(?:rsync|robocopy)$/.test(name) && words.some((word) => MIRRORS.test(word))) return true;
  if (/^(?:docker|podman)/.test(name) && clearsVolumes(words)) return true;
  const next = placeOfAction(words.slice(1)) + 1;
  const action = words[next] ?? '';
  if (destroys(name, words, next) || changesDatabase(name, words.slice(1)) || deploys(name, words.slice(1)))
    return true;
  // A name that the line itself gives to another command.
  if (name === 'git' && words.slice(1, next).some((word) => /^alias\./i.test(word))) return true;
  if (name === 'git') return isRedGitCall(action, words.slice(next + 1));
  if (PACKAGERS.has(name) && words.some((word) => FOR_ALL.test(word))) return true;
  if (CHANGES_SYSTEM.test([name, ...words.slice(1)].join(' '))) return true;
  if (/^python3?$/.test(name) && words[1] === '-m') return isRedCall(words, 2);
  // With a path it is the one of a project's own environment.
  return PUBLISHES.test(`${name} ${action} ${words[next + 1]}`) || INSTALLS_FOR_ALL.test(`${words[0]} ${action}`);
}

/** Whether the data of containers goes with them. */
function clearsVolumes(words: readonly string[]): boolean {
  const names = (...some: string[]): boolean => some.some((word) => words.includes(word));
  return names('prune') || (names('volume') && names('rm', 'remove')) || (names('down') && names('-v', '--volumes'));
}

function isRedGitCall(action: string, words: readonly string[]): boolean {
  const call = `${action} ${words.find((word) => !word.startsWith('-'))}`;
  return (
    GIT.has(action) ||
    THROWS_AWAY.test(call) ||
    (THROWS_AWAY_BY_FORCE.test(call) && words.some((word) => FORCES.test(word))) ||
    (/^(?:subtree|lfs|svn)$/.test(action) && words.some((word) => /^(?:push|dcommit)$/.test(word))) ||
    (action === 'pull' && words.some((word) => REBASES.test(word))) ||
    (action === 'gc' && words.some((word) => word.startsWith('--prune='))) ||
    (action === 'config' && (changesUserSettings(words) || setsProgram(words))) ||
    (action === 'tag' && words.some((word) => /^(?:-[df]|--delete|--force)$/.test(word))) ||
    (action === 'checkout' && checksOutPaths(words))
  );
}

/** Settings that name a program, or a file that may. */
const PROGRAM_SETTING =
  /^(?:core\.(?:hookspath|fsmonitor|pager|editor|sshcommand|gitproxy|askpass)|(?:alias|filter|pager)\..+|diff\.(?:external|.+\.(?:command|textconv))|merge\..+\.driver|credential\.(?:.+\.)?helper|gpg\.(?:.+\.)?program|sequence\.editor|include(?:if\..+)?\.path)$/i;

/** Whether git will start a program from now on that it didn't. */
function setsProgram(words: readonly string[]): boolean {
  const [key = '', value] = words.filter((word) => !word.startsWith('-') && word !== 'set');
  return value !== undefined && PROGRAM_SETTING.test(key);
}

/** Whether `git config` writes a file outside the repository. */
function changesUserSettings(words: readonly string[]): boolean {
  const isForAll = words.some((word) => /^--(?:global|system)$/.test(word));
  const changes = words.some((word) =>
    /^(?:-e|--(?:add|edit|unset|replace-all|remove-section|rename-section).*)$/.test(word),
  );
  const reads = words.some((word) => /^(?:-l|--list|--get.*|get|list)$/.test(word));
  return isForAll && (changes || (!reads && words.filter((word) => !word.startsWith('-')).length > 1));
}

/** Files lose their changes; branches don't. Names such as Makefile and README are files. */
function checksOutPaths(words: readonly string[]): boolean {
  const names = words.filter((word) => !word.startsWith('-'));
  if (words.some((word) => /^(?:-[bBt]|--(?:orphan|track|detach))$/.test(word))) return false;
  return (
    names.length > 1 ||
    words.some((word) => /^(?:--|-q?[fp]|--(?:force|ours|theirs|patch|pathspec-from-file.*))$/.test(word)) ||
    names.some((name) => name !== 'HEAD' && /[.*:]|\/$|^[A-Z][A-Za-z]+$/.test(name))
  );
}
