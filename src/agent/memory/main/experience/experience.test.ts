/*
 * Runs the recording and recalling tools against real temporary folders, and looks both at their
 * answers and at the files they leave. Each library gets a folder of its own, so tests share
 * nothing. Within a test the order of calls matters, since later answers count on what was
 * recorded before. The last test goes through the unpinning tool, which must also notice recorded
 * methods.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import { UnpinMemoryTool } from '../conveyor/pin-tools';
import { RecallExperienceTool, RecordExperienceTool } from './experience-tools';

function library() {
  // The inner folder doesn't exist yet, so recalling must bear its absence and the first recording
  // has to create it.
  const experienceDir = join(mkdtempSync(join(tmpdir(), 'lorwen-exp-')), 'experience');
  const context = toolContext({ experienceDir });
  return {
    experienceDir,
    record: (category: string, content: string) => new RecordExperienceTool().call({ category, content }, context),
    recall: (category?: string) => new RecallExperienceTool().call({ category }, context),
    files: () => readdirSync(experienceDir).sort(),
    index: () => readFileSync(join(experienceDir, 'index.md'), 'utf8'),
  };
}

test('ways of doing things are kept by category, and found step by step', async () => {
  const { record, recall, files, index, experienceDir } = library();
  expect(await recall()).toMatchObject({ data: { empty: true } });
  const gbk = '这位用户的 CSV 文件是 GBK 编码，要按 GBK 读取';
  expect(await record(' CSV处理 ', gbk)).toMatchObject({ data: { category: ' CSV处理 ', total: 1 } });
  // Spaces around the name made no category of their own, and a text already contained in a
  // recorded one counts as a duplicate.
  expect(await record('CSV处理', 'GBK 编码')).toMatchObject({ success: true, data: { duplicate: true } });
  expect(await record('CSV处理', '先看表头')).toMatchObject({
    message: '已记录经验到「CSV处理」（当前该分类共 2 条）',
  });
  await record('csv处理', '另一类');
  // 501 characters is one too many; the same category then takes 500.
  expect(await record('+++', '长'.repeat(501))).toMatchObject({
    success: false,
    error: expect.stringContaining('最多 500 字'),
  });
  await record('+++', '长'.repeat(500));
  // File names are in lower case, so only the ten hex digits keep "CSV处理" and "csv处理" apart. "+++"
  // leaves nothing usable for a name and becomes "experience".
  expect(files()).toEqual([
    expect.stringMatching(/^csv处理-[\da-f]{10}\.md$/),
    expect.stringMatching(/^csv处理-[\da-f]{10}\.md$/),
    expect.stringMatching(/^experience-[\da-f]{10}\.md$/),
    'index.md',
  ]);
  // The index shortens a long entry with "…", while recall below returns it whole.
  expect(index()).toMatch(/# CSV处理（2 条）\n这位用户的 CSV 文件是 GBK 编码…; 先看表头\n→ csv处理-/);
  expect(await recall('CSV处理')).toMatchObject({
    message: `## CSV处理\n\n1. ${gbk}\n2. 先看表头`,
    data: { found: true, entries: [gbk, '先看表头'] },
  });
  expect((await recall('+++')).message).toMatch(/^## \+\+\+\n\n1\. 长{500}$/);
  expect(await recall('没有')).toMatchObject({ success: true, data: { found: false } });
  // A file put there by hand, without digits in its name or a heading, is a category as well. It
  // makes the fourth, after the two spellings of CSV and "+++".
  writeFileSync(join(experienceDir, '手写.md'), '1. 手写的办法\n');
  expect(await recall('手写')).toMatchObject({ data: { entries: ['手写的办法'] } });
  expect((await recall()).message).toMatch(/^经验库索引（共 4 个分类）：\n# /);
});

test('a category is found in whatever letters, and one that is written just so comes first', async () => {
  const { record, recall } = library();
  await record('CSV', '先看表头');
  expect(await recall('csv')).toMatchObject({ data: { category: 'CSV', entries: ['先看表头'] } });
  await record('csv', '另一类');
  // Before "csv" existed the same request found "CSV"; an exact match now wins.
  expect(await recall('csv')).toMatchObject({ data: { category: 'csv', entries: ['另一类'] } });
});

test('an experience with steps is one, and another word makes another one', async () => {
  const { record, recall, index } = library();
  // The numbered steps must not be taken for entries: the next recording gives a total of 2, not
  // 4. They are stored indented, and the entries list holds just the first line.
  await record('发布', '发布前：\n1. 跑测试\n2. 改版本号');
  expect(await record('发布', '不用手动打标签')).toMatchObject({ data: { total: 2 } });
  // This text is contained in the one before, yet it says the opposite, so it must not pass for a
  // duplicate.
  expect(await record('发布', '用手动打标签')).toMatchObject({ data: { total: 3 } });
  expect(await record('发布', '发布前：\n1. 跑测试\n2. 改版本号')).toMatchObject({ data: { duplicate: true } });
  expect(await recall('发布')).toMatchObject({
    message: '## 发布\n\n1. 发布前：\n   1. 跑测试\n   2. 改版本号\n2. 不用手动打标签\n3. 用手动打标签',
    data: { entries: ['发布前：', '不用手动打标签', '用手动打标签'] },
  });
  expect(index()).toContain('# 发布（3 条）');
});

test.each(['', ' ', '.', '..', 'a/b', 'a\\b', 'a..b', 'C:x', 'a\nb', '长'.repeat(41)])(
  'the category "%s" is refused',
  async (category) => {
    expect(await library().record(category, '做法')).toMatchObject({ error: expect.stringMatching(/^分类名不合法/) });
  },
);

test('a full category takes nothing more, and one that cannot be read is not replaced', async () => {
  const { record, experienceDir, files } = library();
  await record('甲', '做法');
  // Sorted by code units, "甲-…" comes after "index.md", so the last file is the category's.
  const path = join(experienceDir, files().at(-1)!);
  const lines = Array.from({ length: 200 }, (_, i) => `${i + 1}. 办法 ${i}`);
  // Keeps the heading line and puts exactly 200 entries below it, which is the limit.
  writeFileSync(path, `${readFileSync(path, 'utf8').split('\n')[0]}\n${lines.join('\n')}\n`);
  expect(await record('甲', '又一个')).toMatchObject({ success: false, error: '该分类经验已满 200 条，无法继续添加' });
  rmSync(path);
  // A folder in the file's place makes reading fail with something other than "not found". The
  // store must report that and not begin a new category over it.
  mkdirSync(path);
  expect(await record('甲', '新的')).toMatchObject({
    success: false,
    error: expect.stringMatching(/^保存经验失败: EISDIR/),
  });
});

test('what is to be forgotten is named where it is a way of working', async () => {
  const place = mkdtempSync(join(tmpdir(), 'lorwen-experience-'));
  const context = toolContext({ memoryDir: join(place, 'memory'), experienceDir: join(place, 'experience') });
  await new RecordExperienceTool().call({ category: '报告', content: '给用户的报告都用表格' }, context);
  // The text to forget is only part of the recorded method; the answer still names its category
  // and its numbered line.
  const { data } = await new UnpinMemoryTool().call({ content: '报告都用表格' }, context);
  expect(data).toMatchObject({
    still: [{ place: expect.stringContaining('「报告」'), text: '1. 给用户的报告都用表格' }],
  });
});
