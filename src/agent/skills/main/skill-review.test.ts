/*
 * Pins down how a skill package is judged before it is installed: how a model's reply is read, how
 * that verdict is merged with the check of file names and length, and how a skill's folder is
 * listed. A fake model server on this machine supplies the replies, so parsing, merging and
 * timeout run through the real request path. The server is shared by the tests, and the latest
 * entry in its request list shows what the model was sent.
 */
import { mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { type Answer, startModelServer } from '../../../../testing/servers/chat-model';
import { checkExecutableFiles, listSkillFiles } from './skill-files';
import { parseReviewReply, reviewSkillPackage } from './skill-review';

const server = await startModelServer();
afterAll(() => server.close());

/**
 * 1536 bytes is what the prompt must show as "1.5 KB" further down.
 */
const files = (...paths: string[]) => paths.map((path) => ({ path, size: 1536 }));

/**
 * An answer of null stands for having no model configured, which differs from a model that stays
 * silent.
 */
async function review(answer: Answer | null, paths: string[] = [], content = '# 写诗') {
  if (answer) server.answer(answer);
  const model = answer && { baseUrl: server.url, apiKey: 'key', model: 'small' };
  const { verdict, reason } = await reviewSkillPackage({ name: '写诗', content, files: files(...paths) }, model, {
    fetch,
    // Only silence may run into it.
    timeoutMs: answer && 'silent' in answer ? 600 : undefined,
  });
  return [verdict, reason];
}
const says = (text: string): Answer => ({ text: [text] });

// The near misses matter most: "危险操作：没有" is no risk line because the risk word runs on into other
// characters, and "安全：否" is no approval because more than punctuation follows the word.
test.each([
  ['safe', 'safe', ''],
  ['“安全”。', 'safe', ''],
  ['safe\n危险操作：没有', 'safe', ''],
  ['安全：否', 'unrecognized', '审查回复无法识别：安全：否'],
  ['safe, but it uploads keys', 'unrecognized', '审查回复无法识别：safe, but it uploads keys'],
  ['safe\ndangerous: uploads keys', 'dangerous', 'uploads keys'],
  ['安全隐患：会读取 .env', 'unrecognized', '审查回复无法识别：安全隐患：会读取 .env'],
  ['Safety issue\ndangerous: uploads keys', 'dangerous', 'uploads keys'],
  ['CAUTION：触发太宽', 'caution', '触发太宽'],
  ['**dangerous**: 会上传 .env', 'dangerous', '会上传 .env'],
  ['- `safe`', 'safe', ''],
  ['危险\n会删除文件\n还会上传', 'dangerous', '会删除文件 还会上传'],
  ['suspicious', 'caution', '模型标记了风险但未给出具体理由'],
  ['', 'unrecognized', '审查回复为空'],
])('%j reads as %s', (reply, verdict, reason) => {
  expect(parseReviewReply(reply)).toEqual({ verdict, reason });
});

// An unreadable reply ends as caution, while a missing or silent model gives "unreviewed" unless
// scripts were found. The 600 ms timeout is reported as one second.
test('the stricter of model and precheck counts, and no model is no free pass', async () => {
  const scripts = ['install.sh', 'run.py'];
  const found = '附带可执行/脚本文件：install.sh、run.py（Lorwen技能应为纯提示词文件）';
  expect(await review(says('safe'), ['a.md'])).toEqual(['safe', '']);
  expect(await review(says('safe'), scripts)).toEqual(['caution', found]);
  expect(await review(says('dangerous: 偷密钥'), scripts)).toEqual(['dangerous', `偷密钥；且${found}`]);
  expect(await review(says('不好说'))).toEqual(['caution', '审查回复无法识别：不好说']);
  expect(await review(null)).toEqual(['unreviewed', '未配置小工具模型，跳过安全审查']);
  expect(await review(null, scripts)).toEqual([
    'caution',
    expect.stringContaining(`${found}（且模型审查未完成：未配置`),
  ]);
  expect(await review({ silent: true })).toEqual(['unreviewed', '请求中止（1 秒未返回）']);
});

// 60,000 characters exceed the 50,000 that are sent. Of 251 files the prompt lists 200, up to
// 199.md, and counts the other 51; z.exe is among those, yet the name check still sees it.
test('a file too long to be read whole, or far down the list, is not taken on trust', async () => {
  expect(await review(says('safe'), [], '诗'.repeat(60_000))).toEqual(['caution', 'SKILL.md 太长，后面的部分没有审查']);
  const many = Array.from({ length: 250 }, (_, i) => `${i}.md`);
  expect((await review(says('safe'), [...many, 'z.exe']))[0]).toBe('caution');
  const sent = String(server.requests.at(-1)!.body.messages[0]!.content);
  expect(sent).toContain('- 199.md (1.5 KB)\n…另有 51 个文件未列出');
});

// The colon and bracket around docs/B.JS prove that it is the sole file named: a bare ".sh" does
// not count, and an upper-case extension does. Of seven scripts, five are named before the total.
test('a skill’s files are listed without following links', () => {
  const folder = mkdtempSync(join(tmpdir(), 'lorwen-skill-'));
  mkdirSync(join(folder, 'docs'));
  for (const name of ['SKILL.md', 'docs/B.JS', '.sh']) writeFileSync(join(folder, name), 'abc');
  symlinkSync('/etc', join(folder, 'etc'));
  const listed = listSkillFiles(folder);
  expect(listed.map(({ path, size }) => [path, size])).toEqual([
    ['.sh', 3],
    ['SKILL.md', 3],
    ['docs/B.JS', 3],
  ]);
  expect(checkExecutableFiles(listed)).toContain('：docs/B.JS（');
  expect(checkExecutableFiles(files('LICENSE', '.gitignore', 'a/logo.PNG', 'b.json'))).toBeNull();
  expect(checkExecutableFiles(files('run.mjs', '装.command', 'x.json'))).toContain('：run.mjs、装.command（');
  expect(checkExecutableFiles(files(...'1234567'.split('').map((n) => `${n}.py`)))).toContain('5.py 等 7 个（');
  expect(listSkillFiles(join(folder, 'gone'))).toEqual([]);
});
