/*
 * Works out from the files in a project folder which program runs its tests, and with which
 * arguments. `package.json` decides first, then signs of pytest, Go and Maven, and last loose
 * JavaScript or TypeScript tests. A Node project either starts its framework through npx or, when
 * its test script is more than the framework's bare name, runs that script through the package
 * manager. The result keeps what the model is told (`args`) apart from what is executed (`runs`),
 * with notes on what could not be done. Nothing is started here.
 */
import { existsSync, readdirSync, statSync } from 'node:fs';
import { join, posix } from 'node:path';
import { recordOf } from '../../../../../base/data/shared/objects';
import { readJsonFile } from '../../../../../base/files/main/json-file';
import { safeRead } from '../../../../../base/files/main/text-file';

export interface TestCommand {
  program: string;
  args: string[];
  /** What really runs, where that is more than what the model is told. */
  runs?: string[];
  /**
   * Laid over the process environment last, so it wins over the other settings.
   */
  env?: NodeJS.ProcessEnv;
  note?: string;
}

/**
 * A file or name that was not asked for is falsy here, and the code below relies on that to leave
 * its words out.
 */
interface TestChoice {
  file: string;
  name: string;
  coverage: boolean;
}

/**
 * The order matters where a project lists several of them: with both vitest and jest installed,
 * vitest is taken.
 */
const FRAMEWORKS = ['vitest', 'jest', 'mocha'] as const;
type Framework = (typeof FRAMEWORKS)[number];

/**
 * Lets a call write `name && '-k', name` in place: both words vanish together when there is no
 * name.
 */
const wordsGiven = (...words: (string | false)[]): string[] => words.filter((word): word is string => Boolean(word));
const has = (folder: string, ...names: string[]): boolean => names.some((name) => existsSync(join(folder, name)));

/** How the tests of a project are run; null when there is no sign of any. */
export function detectTestCommand(folder: string, choice: TestChoice): TestCommand | null {
  const { file, name, coverage } = choice;
  if (has(folder, 'package.json')) return nodeCommand(folder, choice);
  const places = [folder, join(folder, 'tests'), join(folder, 'test')];
  // The check for a folder keeps `readdirSync` from throwing on a plain file called "test". Only
  // these three places are read, not the folders below them.
  const names = places
    .filter((place) => statSync(place, { throwIfNoEntry: false })?.isDirectory())
    .flatMap((place) => readdirSync(place));
  const isNode = names.some((entry) => /\.(?:test|spec)\.[cm]?[jt]sx?$/.test(entry));
  const isPython = names.some((entry) => /^test_.*\.py$|_test\.py$/.test(entry));
  // A config file settles it alone. Python test files without one count only where no JavaScript
  // tests lie beside them and neither Go nor Maven claims the folder.
  if (
    has(folder, 'pytest.ini', 'pyproject.toml', 'setup.cfg') ||
    (isPython && !isNode && !has(folder, 'go.mod', 'pom.xml'))
  )
    return { program: 'pytest', args: wordsGiven(coverage && '--cov', file, name && '-k', name) };
  if (has(folder, 'go.mod'))
    return { program: 'go', args: wordsGiven('test', ...goSelection(folder, choice), coverage && '-cover') };
  if (has(folder, 'pom.xml')) {
    // File and name do not reach Maven, so the note says that everything ran and how to choose a
    // class.
    const note = file || name ? '运行了全部测试。只跑一部分时，用 command="mvn test -Dtest=测试类名"' : '';
    return { program: 'mvn', args: wordsGiven('test', coverage && 'jacoco:report'), ...(note && { note }) };
  }
  return isNode ? throughNpx('jest', []) : null;
}

/** Go builds a file that is named alone without the rest of its package: its tests are chosen by their names. */
function goSelection(folder: string, { file, name }: TestChoice): string[] {
  const path = file.replaceAll('\\', '/');
  if (!path.endsWith('.go')) return wordsGiven(path ? `./${path}` : './...', name && '-run', name);
  // Only top-level functions match: from "func help() {}", "func TestA(" and "func TestB(" come
  // TestA and TestB, and the pattern is `^(TestA|TestB)$`. A given name replaces that list, while
  // the package stays the file's folder.
  const tests = [...safeRead(join(folder, path)).matchAll(/^func (Test\w*)\(/gm)].map(([, test]) => test);
  return [`./${posix.dirname(path)}`, '-run', name || `^(${tests.join('|')})$`];
}

/** `npm init` writes it. */
const NO_SCRIPT = 'echo "Error: no test specified" && exit 1';

function nodeCommand(folder: string, choice: TestChoice): TestCommand | null {
  const read = readJsonFile(join(folder, 'package.json'));
  // A broken file stops the search here. Taken as empty, it would let the project pass for one
  // without scripts or packages.
  if (read.state === 'unreadable' || read.state === 'damaged') throw new Error(`package.json 无法读取: ${read.reason}`);
  const { scripts, packageManager, dependencies, devDependencies } = recordOf(
    read.state === 'there' ? read.value : null,
  );
  // The placeholder is cut out, so a fresh project counts as one without a script and its
  // installed framework is used.
  const script = String(recordOf(scripts).test ?? '')
    .trim()
    .replace(NO_SCRIPT, '');
  const { file, coverage } = choice;
  const packages = { ...recordOf(dependencies), ...recordOf(devDependencies) };
  const installed = FRAMEWORKS.find((name) => Object.hasOwn(packages, name));
  const isVitest = has(folder, 'vitest.config.js', 'vitest.config.ts');
  // A vitest config outranks the installed packages. Jest is a guess made only when a file was
  // asked for.
  const configured = isVitest ? 'vitest' : (installed ?? (file ? 'jest' : null));
  // A script counts as plain only as the bare name: "jest" goes through npx, "jest --silent"
  // through the script, which keeps its flag.
  const plain = script ? (/^(?:jest|vitest|mocha)$/.exec(script)?.[0] as Framework | undefined) : configured;
  if (plain) {
    const note = coverage && !canMeasure(plain) ? NOT_MEASURED : '';
    return { ...throughNpx(plain, chosen(plain, choice)), ...(note && { note }) };
  }
  return script ? throughScript(script, packageManagerOf(folder, packageManager), choice) : null;
}

const chosen = (framework: Framework, { file, name, coverage }: TestChoice): string[] =>
  wordsGiven(
    file,
    name && (framework === 'mocha' ? '-g' : '-t'),
    name,
    coverage && canMeasure(framework) && '--coverage',
  );

const canMeasure = (framework: Framework | undefined): boolean => framework === 'jest' || framework === 'vitest';
const NOT_MEASURED = '项目的测试命令不能直接统计覆盖率，所以这次没有';

/** Else the framework waits for changes, where the project has set it up so. */
const ONCE: Record<Framework, string[]> = {
  jest: ['--watch=false', '--watchAll=false'],
  vitest: ['--run'],
  mocha: ['--watch=false'],
};

/**
 * For jest with `-t login`, the model sees "npx jest -t login", while npx gets `--no-install jest
 * -t login --watch=false --watchAll=false`. `--no-install` keeps npx from fetching a framework
 * that the project lacks.
 */
function throughNpx(framework: Framework, args: string[]): TestCommand {
  const shown = [framework, ...wordsGiven(framework === 'vitest' && 'run'), ...args];
  return { program: 'npx', args: shown, runs: ['--no-install', ...shown, ...ONCE[framework]] };
}

type PackageManager = 'npm' | 'yarn' | 'pnpm';

function packageManagerOf(folder: string, named: unknown): PackageManager {
  const [, manager] = /^(npm|yarn|pnpm)@/.exec(String(named)) ?? [];
  if (manager) return manager as PackageManager;
  return has(folder, 'pnpm-lock.yaml') ? 'pnpm' : has(folder, 'yarn.lock') ? 'yarn' : 'npm';
}

/** The script may do more than start a framework, so it runs whole. */
function throughScript(script: string, manager: PackageManager, choice: TestChoice): TestCommand {
  // Takes off trailing flags, then vitest's `run`: "tsc && vitest run --silent" becomes "tsc &&
  // vitest", whose last word is the framework. A script that ends otherwise, like "node --test",
  // has no known framework and gets no selection.
  const start = script.replace(/(?:\s+-\S+)+$/, '').replace(/(?<=vitest)\s+run$/, '');
  const [, framework] = /(?:^|[\s/])(jest|mocha|vitest)$/.exec(start) ?? [];
  const known = framework as Framework | undefined;
  const selection = known ? chosen(known, choice) : [];
  // npm keeps flags for itself unless `--` stands before them; yarn and pnpm hand them on. With
  // nothing to pass, the command stays a bare "npm test".
  const behind = (args: string[]): string[] => (args.length > 0 && manager === 'npm' ? ['--', ...args] : args);
  const notes = wordsGiven(
    !known && Boolean(choice.file || choice.name) && '项目的 test 脚本不能只跑一部分，所以运行了全部测试',
    choice.coverage && !canMeasure(known) && NOT_MEASURED,
  );
  return {
    program: manager,
    args: ['test', ...behind(selection)],
    // A flag at the script's end could take the file's name for its value.
    runs: ['test', ...behind([...(known ? ONCE[known] : []), ...selection])],
    env: known ? {} : { CI: '1' },
    ...(notes.length > 0 && { note: notes.join('；') }),
  };
}

/** Package managers would else fetch themselves, or what the project lacks. */
export const NO_DOWNLOADS: NodeJS.ProcessEnv = {
  COREPACK_ENABLE_NETWORK: '0',
  pnpm_config_verify_deps_before_run: 'false',
  pnpm_config_pm_on_fail: 'ignore',
};

/**
 * Wider than what `detectTestCommand` can run: these names only tell the model what was found when
 * no command was.
 */
const MARKERS = [
  'package.json',
  'pyproject.toml',
  'pytest.ini',
  'go.mod',
  'pom.xml',
  'Cargo.toml',
  'Gemfile',
  'Makefile',
  'jest.config.js',
  'jest.config.ts',
  'vitest.config.js',
  'vitest.config.ts',
  '.mocharc.js',
  'karma.conf.js',
];
export const detectProjectFiles = (folder: string): string[] => MARKERS.filter((name) => has(folder, name));
