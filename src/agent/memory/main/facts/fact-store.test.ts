/*
 * Tests the fact store on real files, and the search tool that the agent uses on top of it. The
 * store's side covers masking of personal numbers, scoring, identity of facts, and what happens
 * when the file is damaged or can't be read or written. Several tests put a folder where
 * facts.json belongs, which makes file access fail reliably. The tool's side adds what the user
 * said in chats, which comes from the application's store and not from the facts file.
 */
import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import { FactStore, factId, getFactStore } from './fact-store';
import { SearchMemoryTool } from './search-memory-tool';

function facts(stored?: string) {
  const memoryDir = mkdtempSync(join(tmpdir(), 'lorwen-facts-'));
  const path = join(memoryDir, 'facts.json');
  if (stored !== undefined) writeFileSync(path, stored);
  // read() goes to the disk and past the store, so it shows what was really saved.
  return { memoryDir, path, store: new FactStore(memoryDir), read: () => JSON.parse(readFileSync(path, 'utf8')) };
}

test.each([
  ['13912345678，a@b.cn', '139****5678，***@b.cn'],
  ['13912345678@qq.com 和 li.lei@x.com', '1***@qq.com 和 l***@x.com'],
  ['身份证 11010119900307123X', '身份证 1101**********123X'],
  ['卡号 6222021234567890', '卡号 6222********7890'],
  ['112345678901 和 12345678901234567890', '112345678901 和 12345678901234567890'],
])('"%s" is kept as "%s"', (said, kept) => {
  const { store } = facts();
  store.insert(said);
  // A mail address made of digits is masked as an address, not as a phone number, and a name of
  // one letter is hidden whole. Runs of 12 or 20 digits fit no known kind and stay as they are.
  expect(store.listFacts().facts[0]?.content).toBe(kept);
});

test('facts are found by words, characters and tags, and those that share most come first', () => {
  const { store } = facts();
  const tell = (content: string, createdAt: string, ...tags: string[]) => store.insert(content, { tags, createdAt });
  tell('用户喜欢乌龙茶', '2026-03-01', '偏好');
  tell('用户养了一条龙鱼', '2026-03-03', '生活');
  tell('用户在学 OOLONG 框架', '2026-03-02', '技术', 'Go');
  // Shows each hit as its last three characters and its score.
  const find = (...search: Parameters<FactStore['search']>) =>
    store.search(...search).results.map(({ content, score }) => `${content.slice(-3)} ${score}`);
  // The scores agree with counting shared characters and neighbouring pairs: 乌龙茶 has three and
  // two, which makes 5, and the other fact shares only 龙. By the same count 偏好 gives 3 below,
  // through a tag.
  expect(find('乌龙茶')).toEqual(['乌龙茶 5', '条龙鱼 1']);
  expect(find('oolong')).toEqual([' 框架 1']);
  // Latin words match whole, in either case, but not by a part.
  expect(find('oolongs')).toEqual([]);
  expect(find('偏好')).toEqual(['乌龙茶 3']);
  // Punctuation alone leaves nothing to search for, so all facts come with score 0, the latest
  // date first.
  expect(find('，。！')).toEqual(['条龙鱼 0', ' 框架 0', '乌龙茶 0']);
  expect(find('', { tags: ['Go', '技术'] })).toEqual([' 框架 0']);
  // Both ends of the range are included.
  expect(find('', { dateFrom: '2026-03-02', dateTo: '2026-03-02' })).toEqual([' 框架 0']);
  // The total counts the hits before the limit is applied.
  expect(store.search('用户', { limit: 1 })).toMatchObject({ total: 3, results: { length: 1 } });
});

test('a fact is stored once, with its tags in whatever order; another one never takes its place', () => {
  // Pins the ids themselves: facts already on disk carry them, and a changed digest would no
  // longer match.
  expect([factId('abc', []), factId('abc', ['b', 'a'])]).toEqual(['f_f3a953', 'f_50764f']);
  const { store, read } = facts();
  const { id } = store.insert('喝茶', { tags: ['a', ' b ', ''] }) as { id: string };
  expect(store.insert('喝茶', { tags: ['b', 'a'] })).toEqual({ ok: false, duplicate: true, id });
  // The same content without tags is another fact.
  expect(store.insert('喝茶')).toMatchObject({ ok: true });
  expect(store.insert(' ')).toEqual({ ok: false, error: '内容为空' });

  // Two contents with one digest.
  const known = new Map<string, string>();
  // Counts upwards until an id repeats. With six hex digits there are about 16.8 million ids, so
  // two equal ones can be expected after some thousands of tries.
  let content = '0';
  for (let i = 1; !known.has(factId(content, [])); i++) {
    known.set(factId(content, []), content);
    content = String(i);
  }
  const twin = known.get(factId(content, []))!;
  // Both texts are kept despite their common digest, and the second is still recognised when it
  // comes again.
  expect([store.insert(twin), store.insert(content), store.insert(content)]).toMatchObject([
    { ok: true },
    { ok: true },
    { ok: false, duplicate: true },
  ]);
  expect(store.remove(id)).toEqual({ ok: true });
  expect(store.remove(id)).toEqual({ ok: false, error: '未找到该事实' });
  // The id follows from content and tags, so a removed fact gets its old one back.
  expect(store.insert('喝茶', { tags: ['a', 'b'] })).toEqual({ ok: true, id });
  // Tea with tags, tea without, and the two twins.
  expect(read().facts).toHaveLength(4);
  expect(Object.keys(read().meta)).toEqual(['version', 'lastDeepMemoryScan', 'processedTasks', 'deepMemoryStats']);
});

test('odd facts cost themselves, a damaged file is set aside, and one that is busy is left alone', () => {
  const good = { id: 'f_1', content: '好', tags: ['__proto__', 5], mood: '开心' };
  // The first three entries have no usable id and are dropped. The fact with an unknown field
  // keeps it, and the one without content stays in the file.
  const odd = facts(JSON.stringify({ facts: [null, 'x', { content: '没有编号' }, good, { id: 'f_2' }], meta: [] }));
  odd.store.insert('新的');
  expect(odd.store.search('好').results).toMatchObject([{ id: 'f_1', source: '' }]);
  expect(odd.read().facts).toMatchObject([{ id: 'f_1', mood: '开心' }, { id: 'f_2' }, { content: '新的' }]);

  const damaged = facts('{"facts": [');
  damaged.store.insert('新的');
  const aside = readdirSync(damaged.memoryDir).find((name) => name.startsWith('facts.json.corrupt-'));
  // The damaged text survives unchanged beside the new file.
  expect(readFileSync(join(damaged.memoryDir, aside!), 'utf8')).toBe('{"facts": [');

  const busy = facts();
  mkdirSync(busy.path);
  // A file that can't be read isn't a damaged one: the error must come out, or the next write
  // would replace good facts.
  expect(() => busy.store.insert('新的')).toThrow('EISDIR');
  rmSync(busy.path, { recursive: true });
  writeFileSync(busy.path, JSON.stringify({ facts: [good] }));
  busy.store.insert('新的');
  // The failed read wasn't remembered as an empty store; the same store now finds the old fact and
  // adds the new one.
  expect(busy.store.size()).toBe(2);
});

test('what could not be written is neither known nor forgotten', () => {
  const { path, store } = facts();
  const { id } = store.insert('旧的') as { id: string };
  const known = store.getMeta();
  rmSync(path);
  mkdirSync(path);
  expect(() => store.insert('新的')).toThrow(/EISDIR|EPERM/);
  expect(() => store.remove(id)).toThrow(/EISDIR|EPERM/);
  expect(() => store.updateDeepMemoryMeta({ processedTasks: ['msg_1'] })).toThrow(/EISDIR|EPERM/);
  // The failed calls must leave the memory as it was, or the store would claim something that
  // isn't on disk.
  expect([store.listFacts().facts.map(({ content }) => content), store.getMeta()]).toEqual([['旧的'], known]);
  rmSync(path, { recursive: true });
  expect(store.insert('新的')).toMatchObject({ ok: true });
});

test('the agent finds what the user has told in the chat, and always what they can’t eat', async () => {
  const { memoryDir } = facts();
  const memory = (type: string, content: string, day: string) => ({
    ...{ id: content, type, content, valence: 'neutral', importance: 3, emotion_tags: [] },
    created_at: Date.parse(`${day}T12:00:00`),
  });
  const stored = {
    aiMemories: [memory('health', '慢性胃炎，不再吃辣', '2026-02-01'), memory('person', '妈妈喜欢喝茶', '2026-02-03')],
    aiTurningPoints: [memory('tough_time', '和周岩分手了', '2025-12-01')],
  };
  const store = { read: (key: keyof typeof stored) => stored[key] ?? null };
  const search = (args: object) =>
    new SearchMemoryTool().call({ ...args }, toolContext({ memoryDir, store: store as never }));
  // The question shares no word with the health memory, which comes all the same; the one about
  // tea doesn't.
  expect((await search({ query: '晚餐 忌口' })).message).toBe(
    '用户在聊天里说过的：\n- 慢性胃炎，不再吃辣 (2026-02-01)',
  );
  // Checked at the end only, so other memories may stand before it.
  expect((await search({ query: '周岩', date_to: '2026-01-01' })).message).toMatch(/- 和周岩分手了 \(2025-12-01\)$/);
});

test('the agent reads what it finds', async () => {
  const { memoryDir } = facts();
  const search = (args: object) => new SearchMemoryTool().call({ ...args }, toolContext({ memoryDir }));
  expect((await search({})).message).toBe('记忆库中没有匹配的事实');
  expect((await search({ query: ' 茶 ' })).message).toBe('没有找到与「 茶 」相关的事实');
  getFactStore(memoryDir).insert('用户喜欢乌龙茶', { tags: ['偏好', '茶'], createdAt: '2026-03-01' });
  getFactStore(memoryDir).insert('用户不喝红茶', { createdAt: '2026-03-02' });
  // Both facts share 茶 with the question, so the total is 2 although one is shown.
  expect(await search({ query: '乌龙茶', limit: 1 })).toMatchObject({
    message: '找到 2 条相关事实（显示前 1 条）：\n1. 用户喜欢乌龙茶 [偏好,茶] (2026-03-01)',
    data: { total: 2 },
  });
  expect(await search({ tags: '茶' })).toMatchObject({ success: false });
  // Whoever looks for a tag that nobody gave learns of those that there are.
  expect(await search({ query: '茶', tags: ['饮食'] })).toMatchObject({
    data: { total: 0, known_tags: ['偏好', '茶'] },
  });
  // Month and day need two digits; a looser date is refused, not guessed at.
  expect(await search({ date_from: '2026-3-1' })).toMatchObject({ success: false });
});
