/*
 * Decides whether words written by a model may become arguments of a test run. Structured values
 * go through `validateArg` and `validateTestFile`, which give a reason for refusal or null. A
 * whole command goes through `parseCustomCommand`: it finds the runner by how the command begins,
 * checks the characters, then hands each word behind the runner's own to `refusalOfWord`. What
 * passes comes back split into program and arguments; nothing is started here.
 */
import type { TestCommand } from './test-command';

/** Nothing here means anything to a shell, whatever language the names are in. */
const SAFE_ARG_CHARS = /^[\p{L}\p{N} ._/\\:=@+,-]*$/u;
const MAX_LENGTH = 500;

/**
 * The label leads the reason, so that the model learns which argument to change. A dash inside a
 * value is fine, as in "a-b"; a leading one would make the runner read the value as a flag.
 */
export function validateArg(value: string, label: string): string | null {
  if (value.length > MAX_LENGTH) return `${label} 过长（上限 ${MAX_LENGTH} 字符）`;
  if (!SAFE_ARG_CHARS.test(value))
    return `${label} 被安全策略拒绝：含有不允许的字符（禁止引号与 shell 元字符 ; & | > < $ \` ( ) 等）`;
  return value.startsWith('-') ? `${label} 被安全策略拒绝：不允许以 "-" 开头（禁止注入测试框架 flag）` : null;
}

export function validateTestFile(file: string): string | null {
  const refusal = validateArg(file, 'test_file');
  if (refusal) return refusal;
  if (climbs(file)) return 'test_file 被安全策略拒绝：不允许包含 ".." 路径分量';
  return isAbsolute(file) ? 'test_file 被安全策略拒绝：请用相对于项目文件夹的路径' : null;
}

/**
 * Compares whole parts of the path, split at either slash: "a/../b" climbs, "a..b/c" does not.
 */
const climbs = (path: string): boolean => path.split(/[\\/]/).includes('..');
/**
 * A drive letter counts even with no slash behind it: on Windows "c:x" starts from that drive's
 * current folder, not from the project.
 */
const isAbsolute = (path: string): boolean => /^(?:[\\/]|[a-z]:)/i.test(path);

const JEST =
  '--bail --ci --color --colors --coverage --detectOpenHandles --expand --findRelatedTests --forceExit --listTests --maxWorkers --no-cache --no-color --no-coverage --onlyChanged --onlyFailures --passWithNoTests --randomize --runInBand --selectProjects --shard --silent --testNamePattern --testPathPattern --testPathPatterns --testTimeout --verbose --watch=false --watchAll=false';
const VITEST =
  '--bail --changed --color --coverage --hideSkippedTests --hookTimeout --maxWorkers --no-color --no-coverage --no-file-parallelism --passWithNoTests --project --retry --run --shard --silent --testNamePattern --testTimeout --watch=false --no-watch';
const MOCHA =
  '--bail --check-leaks --dry-run --exit --fgrep --forbid-only --forbid-pending --full-trace --grep --invert --jobs --no-color --no-colors --parallel --recursive --retries --slow --timeout --watch=false';

interface Runner {
  /** How a command for it begins. */
  form: RegExp;
  /** Its harmless flags. */
  flags: ReadonlySet<string>;
  /** Its harmless short flags: several that take no value may stand in one word. */
  short: RegExp;
  /** Further words, where not every one is a name. */
  words?: RegExp;
}

const words = (...lists: string[]): ReadonlySet<string> => new Set(lists.join(' ').split(' '));

/**
 * The first form that fits decides. Each ends with a lookahead for white space or the end, so "npx
 * jest-cli" does not pass as "npx jest". An entry such as `--watch=false` allows that one value: a
 * bare `--watch` is on none of the lists.
 */
const RUNNERS: readonly Runner[] = [
  { form: /^npx\s+jest(?=\s|$)/i, flags: words(JEST), short: /^-(?:[bfio]+|[tw])$/ },
  // `vitest init` installs.
  { form: /^npx\s+vitest(?=\s|$)/i, flags: words(VITEST), short: /^-t$/, words: /^(?!init$)/ },
  { form: /^npx\s+mocha(?=\s|$)/i, flags: words(MOCHA), short: /^-(?:[bi]+|[fgjst])$/ },
  {
    form: /^(?:npm\s+test|yarn\s+test|pnpm\s+(?:run\s+)?test)(?=\s|$)/i,
    flags: words('--', JEST, VITEST, MOCHA),
    short: /^-[bgt]$/,
  },
  {
    form: /^pytest(?=\s|$)/i,
    flags: words(
      '--co --collect-only --color --cov --cov-report --disable-warnings --durations --failed-first --ff --last-failed --lf --maxfail --no-cov --no-header --no-summary --quiet --stepwise --strict-markers --sw --tb --timeout --verbose',
    ),
    short: /^-(?:[lqsvx]+|[kmn])$/,
  },
  {
    form: /^go\s+test(?=\s|$)/i,
    flags: new Set(),
    short:
      /^--?(?:bench|benchmem|benchtime|count|cover|cpu|failfast|json|list|parallel|race|run|short|shuffle|skip|timeout|v)$/,
  },
  {
    form: /^mvn\s+test(?=\s|$)/i,
    flags: words('--offline --quiet'),
    short: /^-(?:[oqBe]|Dtest)$/,
    words: /^jacoco:report$/,
  },
];

/**
 * Only picks the wording: a flag missing here and from the runner's lists is refused as well. The
 * entries are in lower case because the lookup lowers the flag first.
 */
const CODE_LOADING_FLAGS = words(
  '--config -c --globalsetup --globalteardown --setupfiles --setupfilesaftereach --require -r --file --ui --reporter --reporters --plugin -p --pyargs --testenvironment --runner --testrunner --watchplugins --resolver --snapshotresolver --testsequencer --prettierpath -exec --exec -toolexec --toolexec',
);

const refused = (reason: string): { refusal: string } => ({ refusal: `command 被安全策略拒绝：${reason}` });

/** A command that the model wrote: one of the known runners, with flags that load no code, and names in the project. */
export function parseCustomCommand(given: string): TestCommand | { refusal: string } {
  const command = given.trim();
  if (!command) return { refusal: 'command 参数不能为空' };
  const runner = RUNNERS.find(({ form }) => form.test(command));
  if (!runner)
    return refused(
      `仅允许 npx jest/vitest/mocha、npm/yarn/pnpm test、pytest、go test、mvn test 开头的测试命令。收到: "${command.slice(0, 80)}"`,
    );
  // The forms accept any white space, but a tab or a line break ends here: the plain space is the
  // one blank in the allowed set.
  if (!SAFE_ARG_CHARS.test(command))
    return refused('含有不允许的字符（禁止引号与 shell 元字符）。带空格的测试名请改用 test_name 参数。');
  const [program = '', ...args] = command.split(/\s+/);
  // Counts the words behind the program that belong to the form: "pnpm run test" has three words,
  // so two are skipped. The `!` holds because `find` has just matched the same expression.
  const own = runner.form.exec(command)![0].split(/\s+/).length - 1;
  for (const word of args.slice(own)) {
    const reason = refusalOfWord(word, runner);
    if (reason) return refused(reason);
  }
  return { program, args };
}

function refusalOfWord(word: string, { flags, short, words }: Runner): string | null {
  const [flag = '', ...rest] = word.split('=');
  const isFlag = word.startsWith('-');
  // Later "=" signs go back into the value. A value given as the next word, as in "--cov-report
  // xml:/tmp/x.xml", comes through here as a word of its own, so its path is checked too.
  const value = isFlag ? rest.join('=') : word;
  // A report's place may stand behind its kind: "html:../x".
  if ([value, ...value.split(/[:,]/)].some((place) => isAbsolute(place) || climbs(place)))
    return `"${word}" 必须是项目文件夹里的相对路径`;
  if (!isFlag) return words && !words.test(word) ? `不支持 "${word}"` : null;
  // The whole word finds entries with a fixed value, the bare flag finds the others: `--shard=1/2`
  // passes by `--shard`, and go's `-run=Login` by `-run`.
  if (flags.has(word) || flags.has(flag) || short.test(flag)) return null;
  return CODE_LOADING_FLAGS.has(flag.toLowerCase())
    ? `含代码加载类 flag "${flag}"（可被用于执行任意代码）`
    : `flag "${flag}" 不在允许的测试参数里`;
}
