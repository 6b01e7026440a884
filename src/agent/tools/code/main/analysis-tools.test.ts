import { symlinkSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { DependencyTreeTool } from './dependencies/dependency-tree-tool';
import { importsIn } from './dependencies/imports';
import { parseOutdated } from './dependencies/outdated';
import { ErrorRecoveryTool } from './error-recovery-tool';
import { GROUPS, reviewText } from './review/checks';
import { CodeReviewTool } from './review/code-review-tool';
import { calculateScore } from './review/review-job';

const review = (text: string) =>
  reviewText(text, 'a.js', GROUPS, 500).map(({ severity, line, message }) => `${severity} ${line} ${message}`);
const lines = (count: number, line = 'x;') => Array(count).fill(line).join('\n');

test.each([
  ['a braced function before data', `function a() {\n${lines(28)}\n}\nlet data = [\n${lines(400, '1,')}\n]`, []],
  [
    'a long one behind a short one',
    `const a = b => b;\nfunction c() {\n${lines(60)}\n}`,
    ['medium 2 函数过长（62 行），建议拆分'],
  ],
  [
    'a component',
    `function App({ a, b = { c: 1 } }) {\n${lines(60)}\n}\nconst B = ({ a = f() }) => {\n${lines(60)}\n};`,
    ['medium 1 函数过长（62 行），建议拆分', 'medium 63 函数过长（62 行），建议拆分'],
  ],
  [
    'a method with types',
    `  async load({ a }: A, b = f()): Promise<B> {\n${lines(60)}\n}\nx = c ? f(b) : {\n${lines(60, '1,')}\n}`,
    ['medium 1 函数过长（62 行），建议拆分'],
  ],
  [
    'results that are objects',
    `const a = async ({ b }): Promise<{ c: D }> => {\n${lines(60)}\n};\nfunction e({ f }): { g: H } {\n${lines(60)}\n}`,
    ['medium 1 函数过长（62 行），建议拆分', 'medium 63 函数过长（62 行），建议拆分'],
  ],
  ['a long file', lines(600), ['medium 1 文件过长（600 行），建议拆分']],
  ['tabs', `${'\t'.repeat(6)}x\n${' '.repeat(40)}x`, ['medium 1 嵌套过深（6 层），可读性差']],
  ['secrets', 'const apiToken = x', ['critical 1 疑似硬编码密钥/密码']],
  ['addresses', 'go("http://localhost:1")\ngo("http://a.b")', ['medium 2 使用 HTTP 而非 HTTPS']],
  ['numbers', 'f(1024, 200, 5.4096)\nf(4096)\nconst a = 4096', ['low 2 疑似魔法数字: 4096']],
  ['markers', '// TODO: x\n// TODOS', ['info 1 代码中包含标记: TODO']],
])('review of %s', (_, text, found) => {
  expect(review(text)).toEqual(found);
});

test('a very long word is read once, not from each of its letters on', () => {
  const text = `eval(x)\n${'a'.repeat(100_000)}`;
  expect(review(text)).toEqual(['critical 1 使用了 eval()，存在代码注入风险']);
});

test('a score is never below zero', () => {
  const of = (...counts: number[]) =>
    calculateScore(counts.flatMap((n, i) => Array(n).fill({ severity: ['critical', 'high', 'medium', 'low'][i] })));
  expect([of(1, 2, 0, 5), of(7)]).toEqual([64, 0]);
});

test('a folder is reviewed once, also when links lead around in it or out to what nobody may read', async () => {
  const files = {
    'src/a.ts': 'eval(x)',
    'src/b.txt': 'eval(x)',
    'src/build/c.ts': 'eval(x)',
    '.netrc': 'token = "KEY"',
  };
  const { call, path } = workspace(files);
  symlinkSync('../.netrc', path('src/d.ts'));
  symlinkSync('..', path('src/up'));
  symlinkSync('/etc', path('src/etc'));
  expect(await call(new CodeReviewTool(), { path: 'src', focus: ['security'] })).toMatchObject({
    files_reviewed: 1,
    score: 85,
    findings: [{ file: 'src/a.ts', line: 1, code: 'eval(x)' }],
  });
  expect((await call(new CodeReviewTool(), { path: 'none' })).error).toBe('路径不存在: none');
});

test('a focus that names no check is refused, not passed with full points', async () => {
  const { call } = workspace({ 'a.js': 'eval(x)' });
  const focused = (focus: string[]) => call(new CodeReviewTool(), { path: 'a.js', focus });
  expect(await focused(['Security'])).toMatchObject({ stats: { critical: 1 } });
  expect((await focused(['security', 'bugs'])).error).toContain('focus 里不认识 "bugs"。可以用：complexity、');
});

test('what was not read has no score', async () => {
  const { call } = workspace({ 'a.ts': `${lines(700)}\neval(x)`, 'b.ts': 'x', 'other/a.txt': 'eval(x)' });
  const ask = (more = {}) => call(new CodeReviewTool(), { path: '.', focus: ['security'], ...more });
  expect(await ask()).toMatchObject({ findings: [{ file: 'a.ts', line: 701 }], score: 85 });
  expect(await ask({ max_lines: 500 })).toMatchObject({
    score: null,
    message: expect.stringContaining('1 个文件只看了前 500 行：a.ts'),
  });
  expect(await ask({ path: 'other' })).toMatchObject({ files_reviewed: 0, score: null });
});

test('code is told from texts about code', () => {
  const code = `import a from 'a'; import { b,
    c } from "b/c"; export * from 'd';
    // import 'no1'
    const text = "import x from 'no2'", html = \`<p>from 'no3'</p>\`, pattern = /from 'no4'/;
    const e = await import('e'), f = require('f'), g = store.import('no5'), h = Array.from('no6');
    import 'i'; import type { J } from 'j'`;
  expect(importsIn(code)).toEqual(['a', 'b/c', 'd', 'e', 'f', 'i', 'j']);
});

test('dependencies are compared with what the code imports', async () => {
  const manifest = {
    name: 'app',
    dependencies: { alpha: '^1.0.0', beta: '1.2.3', '../../x': '*' },
    devDependencies: { gamma: '>=3 <4', alpha: '~2.0.0' },
  };
  const { call, path } = workspace({
    'package.json': `\uFEFF${JSON.stringify(manifest)}`,
    'App.vue': `<template><a href="http://x">it's</a></template>\n<script setup>\nimport { b } from 'beta'\n</script>`,
    'a.js': `import 'alpha/fp'; import x from "@scope/name/deep"; import './local'; import fs from 'fs'`,
    'dist/b.js': `require('gamma')`,
    'node_modules/beta/package.json': '{"dependencies":{"delta":"1"}}',
  });
  symlinkSync('.', path('loop'));
  const ask = (action: string, more = {}) => call(new DependencyTreeTool(), { action, ...more });
  expect(await ask('summary')).toMatchObject({
    total_deps: 3,
    total_dev_deps: 2,
    total_all: 4,
    has_node_modules: true,
    version_format: { exact: 1, caret: 0, tilde: 1, range: 1, other: 1 },
  });
  expect(await ask('unused')).toMatchObject({ unused: [{ name: '../../x' }, { name: 'gamma' }] });
  expect(await ask('missing')).toMatchObject({ missing: [{ name: '@scope/name', used_in: ['a.js'] }] });
  expect(await ask('tree', { include_dev: false })).toMatchObject({
    tree: { alpha: { dependencies: [] }, beta: { dependencies: ['delta'] }, '../../x': { dependencies: [] } },
  });
  expect((await ask('outdated', { path: 'dist' })).error).toBe('package.json 不存在: dist');
});

test('a link in the place of the manifest shows nothing of a secret', async () => {
  const { call, path } = workspace({ 'a/.env': 'KEY', 'b/.vault-token': 'KEY' });
  symlinkSync('.env', path('a/package.json'));
  symlinkSync('.vault-token', path('b/package.json'));
  for (const folder of ['a', 'b']) {
    const { error } = await call(new DependencyTreeTool(), { path: folder });
    expect(error).toMatch(/^(?!.*KEY).*package\.json/);
  }
});

test.each([
  ['', []],
  ['{"error":{"code":"E404"}}', null],
  ['npm ERR!', null],
  ['{"a":{"current":"1","wanted":"1","latest":"2"}}', [{ name: 'a', current: '1', latest: '2', type: 'unknown' }]],
  ['{"a":[{"latest":"2"},{"latest":"3"}]}', [{ latest: '2' }, { latest: '3' }]],
])('the report %j of what is out of date', (out, found) => {
  const outdated = parseOutdated(out);
  if (found) expect(outdated).toMatchObject(found);
  else expect(outdated).toBeNull();
});

test('a failed call is explained', async () => {
  const { call } = workspace();
  const explain = (tool_name: string, error: string) => call(new ErrorRecoveryTool(), { tool_name, error });
  expect(await explain('bash', "Cannot find module 'alpha'")).toMatchObject({
    auto_fix: { instruction: '可以自动修复: 调用 package_install({"action":"install","packages":["alpha"]})' },
    suggestions: expect.arrayContaining(['检查命令语法是否正确']),
  });
  const odd = await explain('constructor', '奇'.repeat(2000));
  expect([String(odd.error_original).length, 'auto_fix' in odd]).toEqual([500, false]);
});
