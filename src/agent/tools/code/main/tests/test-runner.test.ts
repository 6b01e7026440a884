/*
 * Covers the way from a project folder to a told test result. Tables check which command is
 * detected, which written commands pass or are refused, and how the output of many runners is
 * counted. The later tests start real scripts in a temporary workspace through `TestRunnerTool`,
 * to see exit codes, notes, cut output and environment variables as the model or the script would
 * get them. They need node and npm on the machine, but no test framework inside the workspace.
 */
import { symlinkSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../../testing/tool-run';
import { parseTestOutput } from './parse-test-output';
import { parseCustomCommand } from './test-arguments';
import { detectTestCommand } from './test-command';
import { TestRunnerTool } from './test-runner-tool';

/**
 * Without a script, `JSON.stringify` drops the undefined `test`, which leaves an empty `scripts`.
 * `more` adds fields beside it, such as `packageManager`.
 */
const node = (test?: string, more: object = {}) => JSON.stringify({ scripts: { test }, ...more });

// Each row gives a title, the files, the choice, the command as told and, where it matters, a part
// of what really runs. The row "a script with flags" shows the difference: the model sees `a.ts`
// right behind `--`, while the real run has `--run` before it. For most of the marker files their
// presence is enough, so they have no content.
test.each<[string, Record<string, string>, object, string, string?]>([
  ['jest', { 'package.json': node('jest') }, { name: 'a b' }, 'npx jest -t a b', '--watchAll=false'],
  ['vitest', { 'package.json': node('vitest') }, { file: 'a.test.ts' }, 'npx vitest run a.test.ts', '--no-install'],
  [
    'no script',
    { 'package.json': '\uFEFF{}', 'vitest.config.ts': '' },
    { coverage: true },
    'npx vitest run --coverage',
  ],
  [
    'only the package',
    { 'package.json': JSON.stringify({ devDependencies: { vitest: '4' } }) },
    { file: 'a.test.ts' },
    'npx vitest run a.test.ts',
  ],
  ['a longer script', { 'package.json': node('tsc && mocha') }, { name: 'x' }, 'npm test -- -g x', '--watch=false'],
  ['pnpm', { 'package.json': node('tsc && vitest run'), 'pnpm-lock.yaml': '' }, { file: 'a' }, 'pnpm test a', '--run'],
  [
    'a script with flags',
    { 'package.json': node('vitest run --silent') },
    { file: 'a.ts', name: 'in' },
    'npm test -- a.ts -t in',
    '--run a.ts',
  ],
  ['another script', { 'package.json': node('node --test', { packageManager: 'yarn@4.1.0' }) }, {}, 'yarn test'],
  [
    'pytest',
    { 'setup.cfg': '' },
    { coverage: true, file: 't/test_a.py', name: 'in' },
    'pytest --cov t/test_a.py -k in',
  ],
  [
    'go',
    { 'go.mod': '', 'pkg/a_test.go': 'func help() {}\nfunc TestA(t *testing.T) {}\nfunc TestB(t *testing.T) {}\n' },
    { file: 'pkg/a_test.go' },
    'go test ./pkg -run ^(TestA|TestB)$',
  ],
  ['a package of go', { 'go.mod': '' }, { file: 'pkg', name: 'In' }, 'go test ./pkg -run In'],
  [
    'the script of npm init',
    { 'package.json': node('echo "Error: no test specified" && exit 1', { devDependencies: { vitest: '4' } }) },
    {},
    'npx vitest run',
  ],
  ['Maven', { 'pom.xml': '' }, { file: 'x', coverage: true }, 'mvn test jacoco:report'],
  ['single files', { 'a.spec.js': '' }, {}, 'npx jest'],
  ['single files of Python', { 'test_a.py': '' }, { name: 'in' }, 'pytest -k in'],
  ['coverage through a script', { 'package.json': node('vitest run') }, { coverage: true }, 'npm test -- --coverage'],
])('%s: the command is found', (_, files, choice, shown, hidden = '') => {
  const { workDir } = workspace(files);
  const command = detectTestCommand(workDir, { file: '', name: '', coverage: false, ...choice })!;
  // Joining hides where one argument ends: the name "a b" is a single argument, though it reads as
  // two words here.
  expect([command.program, ...command.args].join(' ')).toBe(shown);
  // Commands for pytest, Go and Maven have no `runs`; what is told is then what runs.
  expect((command.runs ?? command.args).join(' ')).toContain(hidden);
});

// These sit close to the limits: `-xvs` is three short flags in one word, `::` and `html:` put
// colons into relative paths, `-count=1` is a short flag with a value, and Chinese names pass as
// letters.
test.each([
  'npx jest --coverage -t login',
  'npx vitest run src/a.test.ts',
  'pnpm run test',
  'pytest -xvs tests -k login',
  'pytest tests/test_a.py::TestLogin --cov-report=html:report',
  'go test ./... -run=Login -count=1',
  'mvn test -Dtest=LoginTest',
  'npm test -- --bail',
  'npx vitest run 测试/登录.test.ts -t 登录成功',
])('%s may run', (command) => {
  expect(parseCustomCommand(command)).toHaveProperty('program');
});

// The second entry is a part of the reason, which shows the check that caught the command.
// `--rootDir=/tmp/x` fails for its path before its flag is looked at, while `--rootDir=x` fails
// for the flag. With a tab, "npx jest" still fits the runner's form and falls to the character
// check. In `-rx` and `-xpmod` a flag that loads code hides in a longer word, which no short form
// accepts.
test.each([
  ['npm run test', '仅允许'],
  ['npx jest-cli', '仅允许'],
  ['npx jest a;ls', '不允许的字符'],
  ['npx jest 登录＂', '不允许的字符'],
  ['npx\tjest', '不允许的字符'],
  ['npx jest --Config=alt', '含代码加载类 flag "--Config"'],
  ['npx jest --rootDir=/tmp/x', '相对路径'],
  ['npx jest --rootDir=x', '--rootDir'],
  ['npx vitest init browser', 'init'],
  ['npx mocha -rx', '-rx'],
  ['npm test --script-shell=x', '--script-shell'],
  ['pytest -pmod', '-pmod'],
  ['pytest -xpmod', '-xpmod'],
  ['pytest ../other', '相对路径'],
  ['pytest --cov --cov-report=html:../other', '相对路径'],
  ['pytest --cov --cov-report xml:/tmp/x.xml', '相对路径'],
  ['go test -exec=x ./...', '"-exec"'],
  ['mvn test exec:exec', 'exec:exec'],
  ['  ', '不能为空'],
])('%s is refused', (command, reason) => {
  // `toEqual` compares the whole object, so a refusal may not carry a program as well.
  expect(parseCustomCommand(command)).toEqual({ refusal: expect.stringContaining(reason) });
});

// The numbers are passed, failed and total. Skipped tests count in the total for jest (1 + 1 + 3 =
// 5), but mocha's pending ones do not (3 + 2 = 5). Two node summaries are added up: 2 and 1 tests
// make 3. Maven's last line stands for all: 5 run, less 1 failure, 1 error and 1 skipped, leaves 2
// passed. Zero means that no test ran, null that the output gave no such number.
test.each([
  ['Tests:       1 failed, 1 skipped, 3 passed, 5 total\nTime: 1 s', 3, 1, 5],
  ['Tests:       3 passed, 3 total', 3, 0, 3],
  [' Test Files  1 failed | 1 passed (2)\n      Tests  2 failed | 3 passed | 1 skipped (6)', 3, 2, 6],
  ['  3 passing (5ms)\n  1 pending\n  2 failing\n\n  1) a:', 3, 2, 5],
  ['ℹ tests 4\nℹ suites 0\nℹ pass 3\nℹ fail 1', 3, 1, 4],
  ['# tests 2\n# pass 2\n# fail 0\n# tests 1\n# pass 0\n# fail 1', 2, 1, 3],
  ['1..3\n# tests 3\n# pass  3\n\n# ok', 3, 0, 3],
  ['===== 1 failed, 2 passed, 1 warning in 0.12s =====', 2, 1, 3],
  ['2 passed, 1 error in 0.01s', 2, 1, 3],
  ['2 failed, 1 passed, 2 subtests passed in 0.02s', 1, 2, 3],
  ['ok  \ta/b\t0.1s\nok  \ta/c\t(cached)\n--- FAIL: TestX\nFAIL\nFAIL\ta/d\t0.2s\nFAIL', 2, 1, 3],
  [
    '[ERROR] Tests run: 2, Failures: 1, Errors: 0, Skipped: 0, Time elapsed: 1 s\n[ERROR] Tests run: 5, Failures: 1, Errors: 1, Skipped: 1',
    2,
    2,
    5,
  ],
  ['ok  \ta/b\t0.1s [no tests to run]', 0, 0, 0],
  ['?   \ta/b\t[no test files]\n\ta/c\t\tcoverage: 0.0% of statements', 0, 0, 0],
  ['[INFO] No tests to run.\n[INFO] BUILD SUCCESS', 0, 0, 0],
  ['No test files found, exiting with code 0', 0, 0, 0],
  ['No tests found, exiting with code 0', 0, 0, 0],
  ['7 tests, 6 passed', 6, null, 7],
  ['nothing to tell', null, null, null],
])('%j is counted', (output, tests_passed, tests_failed, tests_total) => {
  expect(parseTestOutput(output)).toMatchObject({ tests_passed, tests_failed, tests_total });
});

/**
 * One test passes and one throws, so a full run gives one of each and exit code 1.
 */
const suite = "const test = require('node:test');\ntest('a', () => {});\ntest('b', () => { throw new Error('no'); });";

test('a real suite is run and told as it went', async () => {
  // The folder "b" holds nothing that hints at tests, for the case where no command is found.
  const { call, workDir } = workspace({ 'app/package.json': node('node --test'), 'app/a.test.js': suite, 'b/x': '' });
  const tool = new TestRunnerTool();
  // `node --test` is no framework that takes a selection, so the name "a" is not passed on: both
  // tests run, the total is 2 and the note says so.
  expect(await call(tool, { path: 'app', test_name: 'a' })).toMatchObject({
    success: false,
    exit_code: 1,
    command: 'npm test',
    tests_passed: 1,
    tests_failed: 1,
    tests_total: 2,
    note: expect.stringContaining('运行了全部测试'),
  });
  expect(await call(tool, { path: 'b' })).toMatchObject({ success: false, detected_files: [] });
  // The link lies inside the workspace but leads out of it, so comparing the path's text alone
  // would let it through.
  symlinkSync('/usr', join(workDir, 'out'));
  for (const path of ['..', 'out', '/'])
    expect((await call(tool, { path })).error).toBe(`path 参数越出工作区边界，已拒绝: ${path}`);
  // One value for each rule: a leading dash, a climb, a leading slash, a drive letter and a
  // forbidden character.
  for (const test_file of ['-x', 'a/../b', '/etc/x', 'c:x', 'a"b'])
    expect((await call(tool, { test_file })).error).toMatch(/^test_file 被安全策略拒绝/);
});

test('a run without a test is no success, and a long output keeps its end', async () => {
  // Prints 9000 characters, more than the 5000 shown, then a summary line. The four backslashes
  // are two in the script; the shell's double quotes leave one, and node reads a line break.
  const print = (text: string) => node(`node -e "console.log('x'.repeat(9000) + '\\\\n${text}')"`);
  const { call } = workspace({ 'a/package.json': print('# pass 0'), 'b/package.json': print('# pass 1') });
  // The script exits with 0, yet a count of no passed tests turns that into a failure.
  expect(await call(new TestRunnerTool(), { path: 'a' })).toMatchObject({
    success: false,
    error: expect.stringContaining('一个测试都没有运行'),
  });
  // The summary lies behind the cut, so it must survive at the end of the text. The note on
  // coverage comes from the script having no known framework.
  expect(await call(new TestRunnerTool(), { path: 'b', coverage: true })).toMatchObject({
    success: true,
    raw_output: expect.stringMatching(/字符已省略[\s\S]*# pass 1\n$/),
    note: expect.stringContaining('覆盖率'),
  });
});

test('a script neither waits for changes nor has its package manager fetch anything', async () => {
  const names = ['CI', 'pnpm_config_verify_deps_before_run', 'pnpm_config_pm_on_fail'];
  // Builds a script that prints the three variables with slashes between them. `CI` is set because
  // the script names no framework; the other two come from `NO_DOWNLOADS`.
  const tell = `node -p "${names.map((name) => `process.env.${name}`).join("+'/'+")}"`;
  const { call } = workspace({ 'package.json': node(tell) });
  // The line breaks on both sides demand a line of its own, apart from what npm prints about the
  // script.
  expect((await call(new TestRunnerTool(), {})).raw_output).toContain('\n1/false/ignore\n');
});

// The three ways for such a word to reach pytest: a written command, a file and a name. The last
// two go through detection, which `pytest.ini` leads to pytest.
test.each([{ command: 'pytest -q @more' }, { test_file: '@more' }, { test_name: '@more' }])(
  'pytest reads no arguments from a file: %j',
  async (choice) => {
    // "more" holds a flag that loads a plugin, one that `parseCustomCommand` refuses when it
    // stands in the command itself.
    const { call } = workspace({ 'pytest.ini': '', more: '-p\nelsewhere\n' });
    expect((await call(new TestRunnerTool(), choice)).error).toContain('不允许以 "@" 开头');
  },
);
