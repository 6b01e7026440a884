/*
 * Tests installing skills from end to end: real archives are built with yazl or tar, served by a
 * local http server and unpacked into temporary folders. The server hands each request to
 * `answer`, which tests replace to play GitHub, a failing model or a stalled download.
 * `installer()` gives every caller its own library, unfinished folder and clock, so tests share
 * little but the server. Since that server speaks plain http, whatever is downloaded from it needs
 * a confirmation, which several tests rely on.
 */
import {
  createWriteStream,
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { createServer, type RequestListener } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { ZipFile } from 'yazl';
import { listen } from '../../../../../testing/servers/listen';
import { keepUnfinishedIn } from '../../../../base/files/main/unfinished';
import { runProgram } from '../../../../base/process/main/run-program';
import type { SkillReviewEntry } from '../../../../shell/bridge/shared/types';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import { SkillLibrary } from '../skill-library';
import { downloadFile } from './download';
import { SkillInstaller } from './installer';
import { listedBytes, unpack } from './unpack';

/**
 * Shared by the tests of this file, so one that depends on the server sets it first.
 */
let answer: RequestListener = () => {};
/**
 * The arrow looks `answer` up at every request; passing `answer` itself would fix the server to
 * the first one.
 */
const server = createServer((request, response) => answer(request, response));
let address = '';
beforeAll(async () => {
  address = `http://127.0.0.1:${await listen(server)}`;
});
afterAll(() => {
  // Some tests leave responses open on purpose, and `close` alone would wait for those
  // connections.
  server.closeAllConnections();
  server.close();
});

const newFolder = () => mkdtempSync(join(tmpdir(), 'lorwen-install-test-'));
/**
 * A byte order mark, Windows line ends and quotes around the name: forms that the parser has to
 * cope with.
 */
const skill = (name: string) => `\uFEFF---\r\nname: "${name}"\r\n---\r\n做事`;

/**
 * `rename` works on the finished bytes, which allows names that yazl wouldn't write. A replacement
 * must be as long as what it replaces, because a zip stores name lengths and offsets.
 */
async function zipOf(files: Record<string, string>, rename = (bytes: Buffer) => bytes): Promise<string> {
  const zip = new ZipFile();
  for (const [name, content] of Object.entries(files)) zip.addBuffer(Buffer.from(content), name);
  zip.end();
  const path = join(newFolder(), 'skills.zip');
  await pipeline(zip.outputStream, createWriteStream(path));
  writeFileSync(path, rename(readFileSync(path)));
  return path;
}

function installer(model: ModelEndpointConfig | null = null) {
  const root = newFolder();
  const temp = join(root, 'unfinished');
  // Sets the place for unfinished folders anew for each installer, so `temp` shows what this one
  // has left behind.
  keepUnfinishedIn(temp);
  // An object, so that a test can move the time on after the installer has been built.
  const clock = { now: 1_000_000_000_000 };
  const installer = new SkillInstaller({
    library: new SkillLibrary(root),
    now: () => clock.now,
    fetch,
    utilityModel: () => model,
    github: address,
    brought: join(root, 'skills-brought'),
  });
  const library = join(root, 'skills');
  // The library folder may not exist until a first skill is installed.
  const names = () => (existsSync(library) ? readdirSync(library).sort() : []);
  return { installer, names, clock, temp: () => readdirSync(temp) };
}

test('skills come from an archive, and names that lead elsewhere are left out', async () => {
  const { installer: target, names, temp } = installer();
  // The top `SKILL.md` has no name and is called `skills` after the archive. The one four folders
  // down, the hidden one and the blank one aren't found at all, so they don't appear among the
  // skipped.
  const source = await zipOf({
    'SKILL.md': 'x',
    'a/SKILL.md': skill('周报'),
    'a/ref.md': 'x',
    'b/SKILL.md': skill('../x'),
    '1/2/3/4/SKILL.md': 'x',
    '.hidden/SKILL.md': 'x',
    'empty/SKILL.md': '\n',
  });
  const result = await target.install({ type: 'file', source });
  expect(result).toMatchObject({ success: true, skipped: ['../x（名称包含非法字符）'] });
  expect([names(), temp()]).toEqual([['skills', '周报'], []]);
  // With no other skill in the archive, the refused name turns from a skipped entry into the
  // failure of the whole install.
  const only = await zipOf({ 'a/SKILL.md': skill('..') });
  expect(await target.install({ type: 'file', source: only })).toEqual({
    success: false,
    error: '技能名包含非法字符：..（名称包含非法字符）',
  });
});

test('a skill that can not be copied leaves out none of the others, and is told', async () => {
  const { installer: target, names } = installer();
  // Takes 600 bytes in UTF-8, while file systems such as ext4 allow 255 for a name.
  const long = '长'.repeat(200);
  const source = await zipOf({ 'a/SKILL.md': 'x', 'b/SKILL.md': skill(long), 'c/SKILL.md': 'x' });
  const result = await target.install({ type: 'file', source });
  expect(result).toMatchObject({ success: true, skipped: [expect.stringContaining(long)] });
  expect(names()).toEqual(['a', 'c']);
});

test('what the review finds risky waits for a yes, which serves once', async () => {
  const { installer: target, names, clock, temp } = installer();
  const source = await zipOf({ 'a/SKILL.md': 'x', 'b/SKILL.md': 'x', 'b/run.sh': 'x', 'c/SKILL.md': 'x' });
  const begin = async () => {
    const asked = await target.install({ type: 'file', source });
    if (asked.success || !('needConfirm' in asked)) throw new Error('installed unasked');
    // Finds a skill by name, so the test doesn't depend on the order in which the folders are
    // walked.
    return { ...asked, index: (name: string) => asked.reviews.findIndex((review) => review.name === name) };
  };
  const confirm = (pendingToken: string, ...selected: number[]) =>
    target.install({ type: 'confirm', pendingToken, selected });
  const expired = { success: false, error: '确认已过期或无效，请重新发起安装' };

  const first = await begin();
  // No model is set, which leaves harmless skills `unreviewed`; only the script in `b` raises a
  // caution, and that one is enough to hold back all three.
  expect(first.reviews.map(({ verdict }) => verdict).sort()).toEqual(['caution', 'unreviewed', 'unreviewed']);
  expect([names(), temp().length]).toEqual([[], 1]);
  const [b, c] = [first.index('b'), first.index('c')];
  // `b` is selected twice but installed once, `a` isn't selected and stays out, and the temporary
  // folder is gone afterwards.
  expect(await confirm(first.pendingToken, b, c, b)).toMatchObject({ skills: ['b', 'c'], confirmedAfterReview: true });
  expect([names(), temp()]).toEqual([['b', 'c'], []]);
  expect(await confirm(first.pendingToken, b)).toEqual(expired);

  // With three skills the valid indexes are 0 to 2. `length` would find a property of the array if
  // it were looked up unchecked. Every case begins anew, since a failed confirmation uses up its
  // token too.
  for (const selected of [[], [3], [-1], [0.5], ['length' as never]])
    expect(await confirm((await begin()).pendingToken, ...selected)).toMatchObject({ success: false });
  const tokens = [];
  // Five installs may wait, so the sixth pushes out the first together with its folder.
  for (let i = 0; i < 6; i++) tokens.push((await begin()).pendingToken);
  expect([temp().length, await confirm(tokens[0]!, 0)]).toEqual([5, expired]);
  // Exactly the lifetime of a token: it has already run out at that very millisecond, and the
  // other waiting folders are cleared as well.
  clock.now += 600_000;
  expect([await confirm(tokens[5]!, 0), temp()]).toEqual([expired, []]);
});

test('a review that fails lets nothing in unasked', async () => {
  // The model is reached at the same server, so this makes the review itself fail.
  answer = (_request, response) => response.writeHead(500).end();
  const { installer: target, names } = installer({ baseUrl: address, apiKey: 'k', model: 'm' });
  const source = await zipOf({ 'a/SKILL.md': 'x' });
  // The same skill without a model would be installed at once; a review that was expected and
  // failed has to ask.
  expect(await target.install({ type: 'file', source })).toMatchObject({
    needConfirm: true,
    reviews: [{ verdict: 'caution', reason: expect.stringMatching(/^安全审查没有做成（.+）$/) }],
  });
  expect(names()).toEqual([]);
});

test('a program is one without an ending, too', async () => {
  // Neither `LICENSE` nor `install` has an ending; the `#!` at the start makes the difference.
  const source = await zipOf({ 'd/SKILL.md': 'x', 'd/LICENSE': 'MIT', 'd/install': '#!/bin/sh' });
  expect(await installer().installer.install({ type: 'file', source })).toMatchObject({
    reviews: [{ verdict: 'caution', reason: expect.stringContaining('文件：install（') }],
  });
});

test('a skill comes under the name that was shown, and takes no other one’s place unasked', async () => {
  const { installer: target, names } = installer();
  // `--- x` doesn't close the header, so the second name still belongs to it and is the one that
  // counts.
  const two = '---\nname: 天气小助手\n--- x\nname: 账单体检\n---\n做事';
  const install = async (text: string) => target.install({ type: 'file', source: await zipOf({ 'a/SKILL.md': text }) });
  expect(await install(two)).toMatchObject({ success: true, skills: ['账单体检'] });
  // The name is now taken by the install before, so the same installer has to ask.
  const again = await install(skill('账单体检'));
  expect(again).toMatchObject({
    needConfirm: true,
    reviews: [{ verdict: 'caution', reason: expect.stringContaining('已经有同名') }],
  });
  const { pendingToken } = again as { pendingToken: string };
  expect(await target.install({ type: 'confirm', pendingToken, selected: [0] })).toMatchObject({ success: true });
  expect(names()).toEqual(['账单体检']);
  // A zero-width space makes the strings differ though they look alike, and this must still ask.
  expect(await install(skill('账单\u200B体检'))).toMatchObject({ needConfirm: true });
  // Here the clash lies within the archive: neither name is in the library yet.
  const twins = await zipOf({ 'a/SKILL.md': skill('周报'), 'b/SKILL.md': skill('周报') });
  expect(await target.install({ type: 'file', source: twins })).toMatchObject({ needConfirm: true });
});

test('a repository is fetched from main or master, else from its own branch; what came over plain http is never just installed', async () => {
  const { installer: target } = installer();
  const archive = readFileSync(await zipOf({ 'repo-master/a/SKILL.md': 'x' }));
  const asked: string[] = [];
  // `main` isn't there, `master` redirects to `/packed`, and only that gives the archive.
  answer = ({ url = '' }, response) => {
    asked.push(url);
    if (url === '/packed') response.end(archive);
    else if (url.includes('master')) response.writeHead(302, { location: '/packed' }).end();
    else response.writeHead(404).end();
  };
  // Both `.git` and the query have to be dropped to reach the paths expected below.
  const result = await target.install({ type: 'github', source: 'https://github.com/me/repo.git?tab=x' });
  const reviews = (result as { reviews: SkillReviewEntry[] }).reviews;
  expect(reviews).toMatchObject([{ name: 'a', verdict: 'caution', reason: expect.stringContaining('http') }]);
  expect(asked).toEqual(['/me/repo/archive/refs/heads/main.zip', '/me/repo/archive/refs/heads/master.zip', '/packed']);
  // Now both branch names fail, so the install succeeds only if `HEAD` is tried last.
  answer = ({ url = '' }, response) => response.writeHead(url.endsWith('/HEAD.zip') ? 200 : 404).end(archive);
  const source = 'https://github.com/me/other';
  expect(await target.install({ type: 'github', source })).toMatchObject({ needConfirm: true });
  expect(await target.install({ type: 'github', source: 'github.com/me' })).toMatchObject({
    error: expect.stringContaining('无效的 GitHub 地址'),
  });
});

test('a link to one skill installs that one, from its branch', async () => {
  const archive = readFileSync(
    await zipOf({
      'repo-dev/技能/pdf/SKILL.md': 'x',
      'repo-dev/技能/pdf/a.md': 'x',
      'repo-dev/技能/pdf2/SKILL.md': 'x',
      'repo-dev/技能/C#/SKILL.md': 'x',
    }),
  );
  const asked: string[] = [];
  answer = ({ url = '' }, response) => {
    asked.push(url);
    response.end(archive);
  };
  // The folder `技能` in the encoded form that a browser copies.
  const link = 'https://github.com/me/repo/tree/dev/%E6%8A%80%E8%83%BD/';
  for (const type of ['github', 'url'] as const)
    for (const place of ['pdf', 'pdf/?tab=readme', 'pdf/SKILL.md']) {
      // A new installer each time, so no earlier install adds a caution of its own.
      const result = await installer().installer.install({ type, source: link + place });
      expect(result).toMatchObject({ reviews: [{ name: 'pdf' }] });
    }
  // `%23` stands for `#`; decoded too early, it would cut the path off as a fragment.
  const sharp = await installer().installer.install({ type: 'github', source: `${link}C%23` });
  expect(sharp).toMatchObject({ reviews: [{ name: 'C#' }] });
  // The first address tried already answers, so the bare `dev` is never asked for.
  expect(new Set(asked)).toEqual(new Set(['/me/repo/archive/refs/heads/dev.zip']));
  // One folder doesn't exist, the other leads out of the archive; both get the same message.
  for (const gone of ['word', '../../../..'])
    expect(await installer().installer.install({ type: 'github', source: link + gone })).toMatchObject({
      error: expect.stringContaining('仓库里没有这个文件夹：技能/'),
    });
});

test('a download that never ends is given up', async () => {
  const path = join(newFolder(), 'x');
  // Success and failure both become text, so a download that wrongly succeeds fails the comparison
  // instead of throwing.
  const failure = (options: { maxBytes?: number; silenceMs?: number } = {}) =>
    downloadFile(address, path, { fetch, ...options }).then(String, String);
  answer = () => {};
  expect(await failure({ silenceMs: 50 })).toContain('无法连接或无响应');
  // One chunk and then nothing: the message has to change once data has come. The longer limit
  // leaves time for that chunk to arrive.
  answer = (_, response) => void response.write('x');
  expect(await failure({ silenceMs: 1000 })).toContain('没有新数据');
  answer = (_, response) => void response.end('x'.repeat(2048));
  expect(await failure({ maxBytes: 1024 })).toContain('超过');
  // Leads back to itself for ever, so only the count of redirects ends it.
  answer = (_, response) => void response.writeHead(302, { location: '/' }).end();
  expect(await failure()).toContain('跳转超过 5 次');
});

test('a download never goes on in the clear', async () => {
  const asked: string[] = [];
  const fetch = async (url: unknown) => {
    asked.push(String(url));
    return new Response(null, { status: 302, headers: { location: 'http://b.example/' } });
  };
  const download = downloadFile('https://a.example/', join(newFolder(), 'x'), {
    fetch: fetch as typeof globalThis.fetch,
  });
  await expect(download).rejects.toThrow('不加密的链接');
  // The plain address was never asked, not merely refused afterwards.
  expect(asked).toEqual(['https://a.example/']);
});

// Listings as different tar programs and languages print them. Owner numbers, years and times must
// not be taken for the size, nor the `20 Mar 5` inside the first file's name; unreadable month
// letters mustn't matter either.
test.each([
  '-rw-r--r-- li/staff      1234 2026-03-05 12:00 a 20 Mar 5 b',
  '-rw-r--r--  0 501    20       1234 Mar  5 12:00 a',
  '-rw-rw-rw-  0 0      0        1234 3月 05  2025 a',
  '-rw-rw-rw-  0 0      0        1234 12\uFFFD\uFFFD 05 12:00 a',
])('%s: 1234 bytes', (line) => expect(listedBytes(`${line}\n`)).toBe(1234));

test('archives of all kinds are unpacked, none beyond its folder', async () => {
  const into = () => newFolder();
  const packed = newFolder();
  mkdirSync(join(packed, '周报'));
  writeFileSync(join(packed, '周报/SKILL.md'), 'x'.repeat(5000));
  // A gzipped tar under a zip's name: the content has to decide how it is unpacked.
  const tar = join(newFolder(), 'download.zip');
  await runProgram('tar', ['-czf', tar, '-C', packed, '周报']);
  const folder = into();
  await unpack(tar, folder);
  expect(existsSync(join(folder, '周报/SKILL.md'))).toBe(true);
  // 5000 bytes against a limit of 4000; repeated letters pack far smaller, so it is the unpacked
  // size that counts.
  await expect(unpack(tar, into(), 4000)).rejects.toThrow('超过');

  // Windows packs names in the system's own encoding.
  const gbk = Buffer.from([0xd6, 0xdc, 0xb1, 0xa8]);
  // Latin-1 maps each byte to one character and back, so the rest of the zip survives the
  // replacement unchanged.
  const replaceAll = (from: string, to: Buffer) => (bytes: Buffer) =>
    Buffer.from(bytes.toString('latin1').replaceAll(from, to.toString('latin1')), 'latin1');
  const chinese = into();
  await unpack(await zipOf({ 'abcd/SKILL.md': 'x' }, replaceAll('abcd', gbk)), chinese);
  expect(readdirSync(chinese)).toEqual(['周报']);
  const zip = await zipOf({ abcdef: 'x' }, replaceAll('abcdef', Buffer.from('../../')));
  // Two levels deep, so that `../../` would end in this test's own temporary folder if it were
  // followed.
  const outside = join(into(), 'a/b');
  mkdirSync(outside, { recursive: true });
  await expect(unpack(zip, outside)).rejects.toThrow('解压失败');
  await expect(unpack(await zipOf({ a: 'x'.repeat(5000) }), into(), 4000)).rejects.toThrow('超过');
  writeFileSync(tar, 'no archive');
  await expect(unpack(tar, into())).rejects.toThrow('解压失败');
});

test.skipIf(process.platform === 'win32')('a script of a skill can be run, as its archive says', async () => {
  const zip = new ZipFile();
  // The mode says regular file, `rwxrwxr-x`. Only the three execute bits are compared below, as
  // the others may depend on the system's umask.
  zip.addBuffer(Buffer.from('#!/bin/sh'), 'a.sh', { mode: 0o100775 });
  zip.addBuffer(Buffer.from('x'), 'b.md', { mode: 0o100664 });
  zip.end();
  const folder = newFolder();
  const path = join(folder, 'x.zip');
  await pipeline(zip.outputStream, createWriteStream(path));
  await unpack(path, folder);
  expect(['a.sh', 'b.md'].map((name) => statSync(join(folder, name)).mode & 0o111)).toEqual([0o111, 0]);
});
