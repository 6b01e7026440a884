/*
 * Pins the texts that the MCP helpers give to the model and the user: how the blocks of an answer
 * become one string and where it is cut, which addresses are refused and how they are shown, and
 * what entry a preset turns into. The helpers are called directly, with no server behind them.
 */
import { expect, test } from 'vitest';
import { buildPresetEntry, getPresetById } from './presets';
import { capMcpResult, mapMcpContentToText } from './result-text';
import { isSafeForLogin, shownAddress, validateMcpUrl } from './server-address';

// The number 5 is no record and a text block without a text gives null, so both drop out and leave
// no blank line. The structured answer is used only where the blocks give no text.
test.each<[string, unknown[], unknown, string]>([
  ['texts, one below the other', [{ type: 'text', text: 'a' }, 5, { type: 'text', text: 'b' }], undefined, 'a\nb'],
  ['nothing', [{ type: 'text' }], undefined, '[服务器返回空内容]'],
  ['only a structured answer', [], { temperature: 21 }, '{"temperature":21}'],
  ['a picture', [{ type: 'image', mimeType: 'image/png' }], undefined, '[图片内容，image/png，Lorwen暂不支持展示]'],
  ['a link', [{ type: 'resource_link', name: 'log', uri: 'file:///a' }], undefined, '[资源链接 log] file:///a'],
  ['a file', [{ type: 'resource', resource: { uri: 'x:1', text: 'hi' } }], undefined, '[资源 x:1]\nhi'],
  ['bytes', [{ type: 'resource', resource: { blob: 'AA' } }], undefined, '[二进制资源 无 uri，Lorwen暂不支持解析]'],
  ['what nobody knows', [{ type: 'video' }, {}], undefined, '[未知内容类型: video]\n[未知内容类型: 未命名]'],
])('an answer of %s', (_what, content, structured, text) => {
  expect(mapMcpContentToText(content, structured)).toBe(text);
});

test('a long answer is cut and says so', () => {
  // This is `MCP_RESULT_MAX` itself: a text of just that length stays whole, and one character
  // more brings the notice with the original length.
  expect(capMcpResult('x'.repeat(30_000))).toHaveLength(30_000);
  expect(capMcpResult('x'.repeat(30_001))).toMatch(/x\n…\[结果超长已截断，原始 30001 字符\]$/);
});

// A string is looked for anywhere in the message, a pattern is matched against it. The `$` in the
// third row makes the test fail if the query with its key were shown.
test.each([
  ['', '不能为空'],
  ['mcp', '无法解析: mcp'],
  ['a.example/mcp?key=secret', /无法解析: a.example\/mcp$/],
  ['ftp://host/x', '收到: ftp:'],
])('the address %j is refused', (text, reason) => {
  expect(() => validateMcpUrl(text)).toThrow(reason);
});

test('an address shows no login and no key; logins need https or this computer', () => {
  expect(shownAddress('https://me:pw@a.example/mcp?key=1#x')).toBe('https://a.example/mcp?key=***');
  const isSafe = [
    'https://a.example',
    'http://localhost:1',
    'http://127.0.0.1',
    'http://[::1]/',
    'http://10.0.0.1',
    'x',
  ];
  expect(isSafe.map(isSafeForLogin)).toEqual([true, true, true, true, false, false]);
});

test('a preset becomes a server with its key or folder, or says what is missing', () => {
  const build = (id: string, options = {}) => buildPresetEntry(getPresetById(id)!, options);
  expect(build('amap-maps', { key: ' k ' })).toEqual({ url: 'https://mcp.amap.com/mcp?key=k', type: 'streamable' });
  expect(build('context7', { key: ' k ' })).toMatchObject({ headers: { Authorization: 'Bearer k' } });
  expect(build('context7', { key: ' ' })).not.toHaveProperty('headers');
  // The id is trimmed for the lookup, and the zero-width space behind the key must be gone before
  // the prefix is joined to it.
  expect(build(' github ', { key: ' ghp\u200b' })).toEqual({
    url: 'https://api.githubcopilot.com/mcp/',
    type: 'streamable',
    headers: { Authorization: 'Bearer ghp' },
  });
  expect(build('figma')).toEqual({ url: 'http://127.0.0.1:3845/mcp', type: 'streamable' });
  expect(build('notion')).toMatchObject({ authType: 'oauth' });
  const targetDir = 'C:\\Users\\me\\Desktop';
  expect(build('filesystem', { targetDir })).toMatchObject({
    command: 'npx',
    args: ['-y', expect.any(String), targetDir],
  });
  expect(() => build('amap-maps')).toThrow('应用「高德地图」预置需要先填写 API Key');
  expect(() => build('filesystem')).toThrow('应用「本地文件」预置需要指定开放目录');
  expect(getPresetById('')).toBeNull();
});
