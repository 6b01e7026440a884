/*
 * Pins what classify reads out of error texts: the kind, the message and the call that may repair
 * it. Many texts fit several kinds, so the cases also fix the order in which kinds are tried.
 */
import { expect, test } from 'vitest';
import { classify, severityLabel } from './error-classifier';

// 'fetch failed: timeout' holds phrases of two kinds and goes to the network, 'Request timed out
// (429)' to the timeout. 14290 contains 429 but is another number, so that text stays unknown.
test.each([
  ["ENOENT: no such file or directory, open 'C:\\proj\\a.txt'", 'FILE_NOT_FOUND', '文件/目录不存在: C:\\proj\\a.txt'],
  ['File not found: 报告/一月.md', 'FILE_NOT_FOUND', '文件/目录不存在: 报告/一月.md'],
  ['目标目录不存在: 归档（设置 create_dirs: true 可自动创建）', 'FILE_NOT_FOUND', '文件/目录不存在: 归档'],
  ['文件不存在', 'FILE_NOT_FOUND', '文件/目录不存在: 未知路径'],
  ['权限不足', 'PERMISSION_DENIED', '权限不足，无法执行操作'],
  ['SyntaxError: Unexpected token } at line 12', 'SYNTAX_ERROR', '语法错误（第 12 行）'],
  ['Unexpected token < in JSON', 'SYNTAX_ERROR', '语法错误'],
  ["Cannot find module 'lodash'", 'MODULE_NOT_FOUND', '模块未安装: lodash'],
  ['ModuleNotFoundError', 'MODULE_NOT_FOUND', '模块未安装: 未知模块'],
  ['fetch failed: timeout', 'NETWORK_ERROR', '网络连接失败'],
  ['Request timed out (429)', 'TIMEOUT', '操作超时'],
  ['EEXIST: file already exists', 'CONFLICT', '文件/分支冲突'],
  ['ENOSPC', 'DISK_FULL', '磁盘空间不足'],
  ['Invalid JSON body', 'JSON_PARSE_ERROR', 'JSON 格式错误'],
  ['x is not a function', 'TYPE_ERROR', '类型错误（JS 运行时）'],
  ['HTTP 429', 'RATE_LIMIT', 'API 请求频率限制'],
  ['listen 127.0.0.1:14290', 'UNKNOWN', 'listen 127.0.0.1:14290'],
  ['奇'.repeat(300), 'UNKNOWN', '奇'.repeat(200)],
])('%s is %s', (text, type, message) => expect(classify(text)).toMatchObject({ type, message }));

test('what may repair the cause is a call ready to be made', () => {
  expect(classify("no such file: '/proj/src/a.ts'").autoFix).toMatchObject({
    tool: 'file_list',
    args: { path: '/proj/src' },
  });
  // A bare name has no folder, so the current one is listed.
  expect(classify("file not found 'a.txt'").autoFix).toMatchObject({ args: { path: '.' } });
  // null, not undefined: this kind has a repair, but no path was found for it.
  expect(classify('file not found').autoFix).toBeNull();
  expect(severityLabel('high')).toBe('🟠 高');
  expect(severityLabel('constructor')).toBe('constructor');
});

// The second column holds the install arguments besides the action; null stands for a file of the
// project, which no package manager can bring.
test.each<[string, object | null]>([
  ["Cannot find module 'lodash/fp'", { packages: ['lodash'] }],
  ["[ERR_MODULE_NOT_FOUND]: Cannot find package '@a/b' imported from /x/y.js", { packages: ['@a/b'] }],
  ["Module not found: Error: Can't resolve 'vue' in '/src'", { packages: ['vue'] }],
  ["Cannot find module './utils'", null],
  ["Cannot find module 'C:\\proj\\app.js'", null],
  ["Cannot find module '@/views/Home'", null],
  ["ModuleNotFoundError: No module named 'google.cloud'", { packages: ['google'], manager: 'pip' }],
  ['ModuleNotFoundError', { manager: 'pip' }],
])('%s is repaired by the right program, or by hand', (text, install) => {
  const { autoFix, suggestions } = classify(text);
  expect(autoFix?.args ?? null).toEqual(install && { action: 'install', ...install });
  // npm may be suggested only where the package is to come from it, not for Python or for files.
  expect(suggestions.join().includes('npm')).toBe(install !== null && !('manager' in install));
});
