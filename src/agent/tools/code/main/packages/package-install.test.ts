/*
 * Checks package installs on two levels. The first tables call the helpers for names, commands and
 * managers directly; the later tests run the whole PackageInstallTool in a workspace made for the
 * test, where a small shell script plays npm or pip. Each of these writes the script and makes it
 * executable before it calls the tool. The scripts fetch nothing and answer by fixed rules, so the
 * results can be told exactly.
 */
import { chmodSync, existsSync, symlinkSync } from 'node:fs';
import { delimiter, dirname } from 'node:path';
import { afterEach, expect, test, vi } from 'vitest';
import { workspace } from '../../../../../../testing/tool-run';
import { buildCommand, detectManager, type Manager, refusalOfPackages } from './package-command';
import { PackageInstallTool } from './package-install-tool';

// Some tests put a folder of their own into PATH; left there, it would lead later tests to the
// script of an earlier workspace.
afterEach(() => vi.unstubAllEnvs());

test.each<[Manager, string[]]>([
  ['npm', ['lodash', 'lodash@^4.17.0', '@scope/name@latest', 'a.b-c@1.x']],
  [
    'pip',
    ['requests', 'uvicorn[standard]', 'requests==2.31.0', 'requests@2.31.0', 'django[argon2]>=4.2,<5', 'a~=1.0.*'],
  ],
  ['go', ['github.com/a/b/v2@v2.1.0', 'golang.org/x/text']],
])('%s takes names that its registry knows', (manager, names) => {
  expect(refusalOfPackages(names, manager)).toBeNull();
});

test.each<[Manager, unknown, string]>([
  ...(['--global', '-g', '.x', 'a b', 'a;b', 'a==1', '中', 5] as const).map((name): [Manager, unknown, string] => [
    'npm',
    name,
    `非法包名: ${JSON.stringify(name)}`,
  ]),
  ...[
    'git+https://x.y/z',
    'user/repo',
    'git@github.com:a/b',
    'file:x',
    'a@user/repo',
    'a@npm:b',
    'a.tgz',
    'a@b.tar.gz',
  ].map((name): [Manager, unknown, string] => ['pnpm', name, `已拒绝 URL 型安装源: ${name}`]),
  ...['x.whl', 'x.tar.bz2', 'x.txz', 'x==1.tar.gz', 'x.zip[a]'].map((name): [Manager, string, string] => [
    'pip',
    name,
    '已拒绝',
  ]),
  ['pip', 'a@https://x.y/a', '已拒绝'],
  ['pip', 'a==1;x', '非法包名'],
  ['pip', 'dir/x', '已拒绝'],
  ['go', 'a/../b', '已拒绝'],
])('%s: %j is refused', (manager, name, error) => {
  // A good name goes first, so the check has to look past it. If nothing were refused, the left
  // side would be undefined and toContain would fail.
  expect(refusalOfPackages(['ok', name], manager)?.error).toContain(error);
});

test.each<[Manager, Parameters<typeof buildCommand>[1], string[], string]>([
  ['yarn', 'install', ['a', 'b'], 'add --dev a b'],
  ['npm', 'install', [], 'install'],
  ['pip', 'install', [], 'install -r requirements.txt'],
  ['pip', 'install', ['a@1.2', 'b>=2'], 'install a==1.2 b>=2'],
  ['go', 'update', [], 'get -u ./...'],
  ['go', 'uninstall', ['a/b@v1'], 'get a/b@none'],
])('%s %s %j', (manager, action, packages, command) => {
  expect(buildCommand(manager, action, packages, true).join(' ')).toBe(command);
});

test('the lock file tells the manager', () => {
  // The files are empty, so their names alone decide. yarn.lock wins over package-lock.json, and a
  // Pipfile by itself names no manager.
  const found = (...names: string[]) => detectManager(workspace(Object.fromEntries(names.map((n) => [n, '']))).workDir);
  expect([found('package-lock.json', 'yarn.lock'), found('go.mod'), found('Pipfile')]).toEqual(['yarn', 'go', null]);
});

test('a call runs the manager with a list of arguments and tells how it went', async () => {
  // The number of arguments comes first, so "4:install --save-dev a@* b" shows four separate ones.
  // Each run writes oops to stderr; the exit code is 3 for install bad, 1 for outdated, else 0.
  const script =
    '#!/bin/sh\necho "$#:$*"\necho oops >&2\n[ "$1" = install ] && [ "$2" = bad ] && exit 3\n[ "$1" = outdated ] && exit 1\nexit 0\n';
  const { call, path, workDir } = workspace({ 'package.json': '{}', 'bin/npm': script, 'pip/Pipfile': '' });
  chmodSync(path('bin/npm'), 0o755);
  // In front, so that the script is found before an npm of the computer.
  vi.stubEnv('PATH', `${path('bin')}${delimiter}${process.env.PATH}`);
  const tool = new PackageInstallTool();
  expect(await call(tool, { action: 'install', packages: ['a@*', 'b'], dev: true })).toMatchObject({
    success: true,
    message: '安装完成',
    command: 'npm install --save-dev a@* b',
    output: '4:install --save-dev a@* b',
  });
  expect(await call(tool, { action: 'install', packages: ['bad'] })).toMatchObject({
    success: false,
    exit_code: 3,
    message: '操作可能失败（退出码 3）',
    output: '2:install bad\n\noops',
  });
  // npm outdated exits with 1 when something is out of date, so that code counts as success here.
  expect(await call(tool, { action: 'outdated' })).toMatchObject({ success: true, output: '1:outdated' });
  expect((await call(tool, { action: 'uninstall', manager: 'go' })).error).toBe('没有说明要卸载哪些包');
  expect(await call(tool, { action: 'install', path: 'pip' })).toMatchObject({ detected_files: ['Pipfile'] });
  expect(await call(tool, { action: 'install', global: true })).toMatchObject({
    hint: expect.stringContaining('bash'),
  });
  // The link lies in the workspace but leads to the folder above it; projectFolder goes by the
  // real path and throws.
  symlinkSync(dirname(workDir), path('out'));
  expect((await call(tool, { action: 'list', path: 'out' })).error).toContain('越出工作区边界');
});

test('packages come into the folder that was named, and only what is there is removed', async () => {
  const script = '#!/bin/sh\n[ "$2" = bad ] && exit 1\necho done\n';
  const above = JSON.stringify({ dependencies: { lodash: '1' } });
  const { call, path } = workspace({
    'package.json': above,
    'bin/npm': script,
    'new/a.txt': '',
    'bad/a.txt': '',
    'node_modules/is-number/a.js': '',
  });
  chmodSync(path('bin/npm'), 0o755);
  vi.stubEnv('PATH', `${path('bin')}${delimiter}${process.env.PATH}`);
  const act = (action: string, name: string, folder = '.') =>
    call(new PackageInstallTool(), { action, packages: [name], path: folder, manager: 'npm' });
  // The script writes no files, so a package.json in new can only come from the tool. It stays
  // after a success and is taken back after the failure in bad.
  expect(await act('install', 'lodash', 'new')).toMatchObject({ success: true });
  expect(await act('install', 'bad', 'bad')).toMatchObject({ success: false });
  expect([existsSync(path('new/package.json')), existsSync(path('bad/package.json'))]).toEqual([true, false]);
  // The package.json above names lodash, but bad has none of its own, and the upper project must
  // not be changed in its place.
  expect(await act('uninstall', 'lodash', 'bad')).toMatchObject({
    error: expect.stringContaining('没有 package.json'),
  });
  for (const action of ['uninstall', 'update'])
    expect(await act(action, 'lodahs')).toMatchObject({ success: false, error: '项目里没有装 lodahs，请检查名字' });
  expect(await act('uninstall', 'lodash@1')).toMatchObject({ success: true, command: 'npm uninstall lodash' });
  // is-number lies in node_modules but package.json doesn't name it, so broughtAlong lists it.
  expect((await act('uninstall', 'is-number')).error).toContain('别的包带进来的');
});

test.skipIf(process.platform === 'win32')('pip is found by the name that it has on many Macs', async () => {
  const { call, path } = workspace({ 'requirements.txt': '', 'bin/pip3': '#!/bin/sh\necho "$*"\n' });
  chmodSync(path('bin/pip3'), 0o755);
  // Nothing else is in PATH, so a pip of the computer can't be found and pip3 has to serve.
  vi.stubEnv('PATH', path('bin'));
  const result = await call(new PackageInstallTool(), { action: 'install', packages: ['six'] });
  expect(result).toMatchObject({ success: true, output: 'install six' });
});

test.skipIf(process.platform === 'win32')("a Python project's own environment gets its packages", async () => {
  const pip = '#!/bin/sh\necho "$VIRTUAL_ENV"\n';
  // python may be empty, as pythonEnvironment only asks whether it exists. PATH isn't stubbed
  // here: pip is found because the programs of .venv are put in front.
  const { call, path } = workspace({ 'requirements.txt': '', '.venv/bin/pip': pip, '.venv/bin/python': '' });
  chmodSync(path('.venv/bin/pip'), 0o755);
  const result = await call(new PackageInstallTool(), { action: 'install', packages: ['six'] });
  expect(result).toMatchObject({ success: true, output: path('.venv') });
});
