/*
 * Runs the memory conveyor against real files in a temporary folder, with a scripted model in
 * place of the service. Conversation text becomes the summary of a day, old days are folded into
 * longterm.md, and assemble joins pins, days and long-term text into the prompt and memory.md. The
 * folder is the state that the steps share, so a test often runs one step and then checks the
 * files or the prompt that come of it. Scripted answers are used up in the order of the questions,
 * which makes the order of calls part of many tests. Other tests follow pinning and forgetting
 * through these same files and the fact store.
 */
import { existsSync, mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { toolContext } from '../../../../../testing/agent-run';
import { scriptedUtility, type UtilityAnswer } from '../../../../../testing/utility-model';
import type { ChatMessage } from '../../../shared/messages';
import { getFactStore } from '../facts/fact-store';
import { SearchMemoryTool } from '../facts/search-memory-tool';
import { assemble, estTokens } from './assemble';
import { summarizeToDaily } from './daily-summary';
import { rollDailyWindow } from './fold';
import { fragmentPath, keepFragment, summarizeKept } from './fragments';
import { PinMemoryTool, UnpinMemoryTool } from './pin-tools';
import { transcriptOf } from './transcript';

/**
 * Passed as the date to summaries, folding and the prompt, so that the seven-day window doesn't
 * move with the real clock: it runs from 2026-02-27 to 2026-03-05.
 */
const TODAY = '2026-03-05';

/** A memory folder with some files, and a model that answers each question with the next text; null: it fails. */
function memory(files: Record<string, string> = {}, ...answers: UtilityAnswer[]) {
  const memoryDir = mkdtempSync(join(tmpdir(), 'lorwen-memory-'));
  const write = (name: string, text: string): void => {
    // Creating the parents also lets a test write "memory.md/x", which puts a folder where the
    // code expects a file and so makes reading and replacing it fail.
    mkdirSync(dirname(join(memoryDir, name)), { recursive: true });
    writeFileSync(join(memoryDir, name), text);
  };
  for (const [name, text] of Object.entries(files)) write(name, text);
  const model = scriptedUtility(answers);
  return {
    memoryDir,
    write,
    asked: model.asked,
    // Throws where the file is missing, so a test for absence has to use has or names.
    read: (name: string): string => readFileSync(join(memoryDir, name), 'utf8'),
    has: (name: string): boolean => existsSync(join(memoryDir, name)),
    // Sorted, because the order of a directory listing is not guaranteed. Fingerprint files are
    // listed too, and the call throws as long as there is no daily folder.
    names: (): string[] => readdirSync(join(memoryDir, 'daily')).sort(),
    // The options come last, so a test can set a budget or even another date over TODAY.
    told: (options = {}): string => assemble(memoryDir, { now: TODAY, ...options }).text,
    summarize: (transcript: string) => summarizeToDaily({ memoryDir, ...model.call, transcript, dateStr: TODAY }),
    // Takes no date: a kept fragment carries its own, and its summary goes to that day.
    summarizeLeft: () => summarizeKept({ memoryDir, ...model.call }),
    fold: () => rollDailyWindow({ memoryDir, ...model.call, referenceDate: TODAY }),
    // The date serves twice: as a Date for the path of the fragment, and as text inside it for the
    // day that it belongs to.
    keep: (dateStr: string, transcript: string) =>
      keepFragment(fragmentPath(memoryDir, new Date(dateStr)), { transcript, dateStr }),
    pin: (content: string) => new PinMemoryTool().call({ content }, toolContext({ memoryDir })),
    unpin: (content: string) => new UnpinMemoryTool().call({ content }, toolContext({ memoryDir })),
  };
}

// The message marked isTask is where the transcript starts. "昨天的事" stands before it and is left
// out, but the summary of the compressed context is kept as background.
test('the memory hears what a task has said and what failed, without secrets and earlier tasks', () => {
  const call = (name: string) => ({ id: name, type: 'function' as const, function: { name, arguments: '{}' } });
  const task = { role: 'user', isTask: true } as const;
  const messages: ChatMessage[] = [
    { role: 'system', content: '提示词' },
    { role: 'user', content: '昨天的事' },
    { role: 'system', content: '[上下文已压缩]\n做了一半\n还剩一半' },
    { ...task, content: [{ type: 'text', text: ' 电话 [[SEC:0001]] ' }] },
    { role: 'assistant', content: '', tool_calls: [call('a'), call('b'), call('a')] },
    { role: 'tool', content: '{"success":true,"error":null,"data":"秘密"}' },
    { role: 'tool', content: '{"success":false,"error":"用户没有同意","data":{"denied":true}}' },
    { role: 'tool', content: JSON.stringify({ success: false, error: `没找到${'。'.repeat(300)}` }) },
    { role: 'tool', content: '不是 JSON' },
    { role: 'assistant', content: '做完了' },
  ];
  // The tool that was called twice is named once, the successful result with its data is dropped,
  // and so is the one that isn't JSON. The error is cut to 200 characters: three of "没找到" and 197
  // of the 300 full stops.
  expect(transcriptOf(messages).split('\n')).toEqual([
    '背景（此前对话的压缩摘要）：做了一半',
    '还剩一半',
    '用户：电话 （已隐去）',
    'Lorwen： [使用工具: a/b]',
    '（上面这一步用户没有同意，没有做）',
    `工具执行失败：没找到${'。'.repeat(197)}`,
    'Lorwen：做完了',
  ]);
  // The second argument is the index of the message to start from, not a length. Of ten messages,
  // 9 leaves the last one and 10 leaves none.
  expect(transcriptOf(messages, 9)).toBe('Lorwen：做完了');
  expect(transcriptOf(messages, 10)).toBe('');
});

test('of a long task the memory hears the newest part, and who asked for a long text', () => {
  // Twenty messages of 400 characters make more than 8000, so something has to go to stay within
  // 6000. What is left must still begin with a speaker.
  const long = transcriptOf(Array.from({ length: 20 }, () => ({ role: 'user', content: '很'.repeat(400) })));
  expect(long).toMatch(/^用户：很/);
  expect(long.length).toBeLessThanOrEqual(6000);
  // 8000 characters, sent by the user and returned by the assistant. Cutting simply from the front
  // would lose the request, which says who the user is.
  const letter = '此致敬礼'.repeat(2000);
  const written = transcriptOf([
    { role: 'user', content: `我做外贸，帮我改这封信：${letter}` },
    { role: 'assistant', content: letter },
  ]);
  expect(written).toMatch(/^用户：我做外贸/);
  expect(written.length).toBeLessThan(2500);
});

test('a day has one summary, into which each fragment is worked once', async () => {
  const { summarize, read, asked, names } = memory(
    {},
    `<think>想</think># 标题\n- 甲${'长'.repeat(600)}`,
    null,
    `- 乙${'长'.repeat(200)}`,
  );
  // The spaces don't count: 51 characters are 49 after trimming, one short of the minimum. The
  // daily folder is made before this check, so names can list it.
  expect(await summarize(` ${'话'.repeat(49)} `)).toMatchObject({ ok: false, reason: 'transcript-too-small' });
  expect(names()).toEqual([]);
  expect(await summarize('话'.repeat(50))).toMatchObject({ ok: true, skipped: false, usage: { total: 3 } });
  // The thoughts and the title are gone before the length is measured: "- 甲" and 497 more
  // characters make the 500 that a body may have.
  expect(read(`daily/${TODAY}.md`)).toBe(`## ${TODAY}\n\n- 甲${'长'.repeat(497)}\n`);
  // The same fragment has the same fingerprint, so the model isn't asked and the next scripted
  // answer is still there.
  expect(await summarize('话'.repeat(50))).toMatchObject({ ok: true, reason: 'fingerprint' });
  expect(asked).toHaveLength(1);

  // The null answer arrives as a 503. Neither the summary nor its fingerprint is written, and that
  // is why the same fragment is worked in by the next call instead of being skipped.
  expect(await summarize('新'.repeat(60))).toMatchObject({ ok: false, error: expect.stringContaining('503') });
  expect(read(`daily/${TODAY}.md`)).toContain('甲');
  expect(await summarize('新'.repeat(60))).toMatchObject({ ok: true });
  expect(asked.at(-1)).toMatch(/## 当天已有摘要\n\n- 甲长+\n\n## 新增对话片段\n\n新/);
  expect(read(`daily/${TODAY}.md`)).toBe(`## ${TODAY}\n\n- 乙${'长'.repeat(200)}\n`);
});

// The answer leaves out both old lines. The one about sugar is lost and gets appended after the
// new notes; the one about Friday is not, since the line about Saturday has taken its place.
test('of a short day nothing is lost to notes that only say what is new', async () => {
  const files = { [`daily/${TODAY}.md`]: `## ${TODAY}\n\n- 用户在减糖，晚饭不吃主食\n- 用户周五要去杭州\n` };
  const { summarize, read } = memory(files, '- 用户买了跑鞋\n- 用户改到周六去杭州');
  await summarize(`用户：${'买了跑鞋，周六再去杭州。'.repeat(6)}`);
  expect(read(`daily/${TODAY}.md`)).toBe(
    `## ${TODAY}\n\n- 用户买了跑鞋\n- 用户改到周六去杭州\n- 用户在减糖，晚饭不吃主食\n`,
  );
});

// The queue of the folder runs the second summary after the first has written its file. Side by
// side, both would read an empty day and the later write would drop the other task.
test('two tasks that end together are both in the summary', async () => {
  const { summarize, asked } = memory({}, '- 甲事', '- 甲事和乙事');
  await Promise.all([summarize('甲'.repeat(50)), summarize('乙'.repeat(50))]);
  expect(asked[1]).toMatch(/已有摘要\n\n- 甲事\n/);
});

test('old days become one text; what fails stays for the next time', async () => {
  const day = (date: string, body: string) => ({ [`daily/${date}.md`]: `## ${date}\n\n${body}\n` });
  // The last day is one day outside the prompt's window, which begins on 2026-02-27, yet it isn't
  // folded: its file must still be there after each fold.
  const days = { ...day('2026-02-01', '- 旧一'), ...day('2026-02-02', '- 旧二'), ...day('2026-02-26', '- 七天前') };
  const { fold, names, read, write, has, asked, told } = memory(days, null, '- 印象', '- 新印象');
  const dates = ['2026-02-01', '2026-02-02'];
  // The null answer fails the fold. The days keep their files and are taken up again by the next
  // call.
  expect(await fold()).toMatchObject({ folded: [], failed: dates });
  expect(names()).toHaveLength(3);
  // Days that wait for folding are still told to the model, but the heading no longer promises the
  // last seven days.
  expect(told()).toMatch(/^## 近期日记\n### 2026-02-01\n- 旧一\n\n### 2026-02-02/);

  expect(await fold()).toMatchObject({ folded: dates, failed: [] });
  expect(names()).toEqual(['2026-02-26.md']);
  expect(read('longterm.md')).toBe('- 印象\n');
  // Their files could not be deleted: nothing is folded in twice.
  write('daily/2026-02-01.md', '## 2026-02-01\n\n- 旧一\n');
  // Written again with the same text, as if deleting had failed. The fold reports both days as
  // done without a question to the model.
  write('daily/2026-02-02.md', '## 2026-02-02\n\n- 旧二\n');
  expect(await fold()).toEqual({ folded: dates, failed: [] });
  write('daily/2026-02-03.md', '## 2026-02-03\n\n');
  // A day with an empty body is cleared away without a question too, so the count of two is the
  // failed call and the one that gave "- 印象".
  expect(await fold()).toEqual({ folded: ['2026-02-03'], failed: [] });
  expect(asked).toHaveLength(2);

  write('daily/2026-02-04.md', '- 又一天');
  await fold();
  // The file was written without a heading, but the model still gets the date, and the text held
  // so far comes before the new days.
  expect(asked[2]).toMatch(/## 已有长期印象\n\n- 印象\n\n## 新沉淀的日记\n\n## 2026-02-04\n\n- 又一天$/);
  expect(has('daily/2026-02-04.md')).toBe(false);
});

test('what no summary held before a long holiday is remembered after it', async () => {
  const { keep, summarizeLeft, fold, read, names } = memory({}, '- 用户要搬去杭州', '- 用户住在杭州');
  // Nine characters and five times nine more make 54, just above the 50 below which nothing is
  // summarized.
  keep('2026-02-14', `用户：我要搬去杭州${'，还想在阳台上种花'.repeat(5)}`);
  await summarizeLeft();
  // The summary belongs to the day of the talk, not to the day on which it is made. It is
  // therefore old at once, and the fold that follows takes it up.
  expect(names()).toContain('2026-02-14.md');
  await fold();
  expect(read('longterm.md')).toBe('- 用户住在杭州\n');
});

/**
 * Three lines with several facts each: enough for the checks to notice when an answer drops a part
 * of them.
 */
const KNOWN = `- 用户住在杭州，在一家设计公司做前端
- 用户对花生过敏，不吃香菜，爱喝乌龙茶
- 用户养了一只叫团子的猫，每周三晚上去学日语`;
/**
 * Shares no fact with KNOWN, so an answer of DAY alone counts as a loss of KNOWN. It has 21
 * characters, which is why it is repeated three times where a transcript needs at least 50.
 */
const DAY = '- 用户打算五月去京都旅行两周，正在看机票';

// Each answer looks like a reply but would destroy what is held if it were written: a refusal, a
// refusal as a list, an empty note, new facts without the old, one old line of three, and thoughts
// without any list.
test.each([
  ['talks', '你好，这个问题我暂时无法回答，让我们换个话题再聊聊吧。'],
  ['talks in a list', '- 抱歉，涉及敏感内容，建议您咨询专业人士\n- 如有其他需要，请随时告诉我，我很乐意提供帮助'],
  ['has nothing left', '- 无'],
  [
    'knows only what is new',
    '- 用户打算五月去京都旅行，为期两周，正在对比不同航空公司的机票价格，还没有决定哪一天出发',
  ],
  ['drops half', '- 用户住在杭州，在一家设计公司做前端\n- 用户打算五月去京都旅行两周，正在看机票'],
  ['thinks aloud', '用户让我把记忆合并。首先看已有的内容……'.slice(2)],
])('a model that %s takes nothing from the memory', async (_what, answer) => {
  const files = {
    'longterm.md': KNOWN,
    'daily/2026-02-01.md': DAY,
    [`daily/${TODAY}.md`]: `## ${TODAY}\n\n${KNOWN}\n`,
  };
  // The answer is given twice, once for the fold and once for the summary, because both replace a
  // text that already holds KNOWN.
  const { fold, summarize, read } = memory(files, answer, answer);
  expect(await fold()).toMatchObject({ folded: [], failed: ['2026-02-01'] });
  expect(await summarize(`用户：${DAY.repeat(3)}`)).toMatchObject({ ok: false, error: expect.stringMatching(/./) });
  // The files must be the same to the last character, the old day included: it may go only once
  // the long-term text holds it.
  for (const [name, text] of Object.entries(files)) expect(read(name)).toBe(text);
});

// The counterpart to the refused answers: the checks must not demand the words of the talk. First
// notes on a day pass when they name the user, since they replace nothing, and the last case
// shortens each known point without losing one.
test.each([
  [
    'a talk in another language',
    '',
    '用户：My sister is vegetarian, plan three days of food and museums in Shanghai.',
    '- 用户的姐妹是素食者，安排了三天的美食和博物馆行程',
  ],
  [
    'other words',
    '',
    `用户：老睡不着，夜里两三点还醒着。${'给我出个主意。'.repeat(5)}`,
    '- 用户近期失眠，影响工作状态',
  ],
  [
    'fewer words for each point',
    KNOWN,
    `用户：${DAY.repeat(3)}`,
    '- 用户在杭州做前端\n- 对花生过敏\n- 养了猫\n- 打算五月去京都两周',
  ],
])('notes on a talk are kept: %s', async (_what, before, said, notes) => {
  const { summarize, read } = memory(before ? { [`daily/${TODAY}.md`]: `## ${TODAY}\n\n${before}\n` } : {}, notes);
  expect(await summarize(said)).toMatchObject({ ok: true });
  // Exactly the notes and no more: no old line may be taken for lost and appended in its longer
  // form.
  expect(read(`daily/${TODAY}.md`)).toBe(`## ${TODAY}\n\n${notes}\n`);
});

test('old days whose notes would take away the long-term text are added to it the next time', async () => {
  // Nine days that are all old enough. One fold takes seven of them, the oldest, so two files are
  // left at the end.
  const days = Object.fromEntries(Array.from({ length: 9 }, (_, i) => [`daily/2026-02-0${i + 1}.md`, DAY]));
  const { fold, read, names, asked } = memory({ 'longterm.md': KNOWN, ...days }, DAY, DAY);
  // DAY would replace KNOWN and is refused. The second fold then asks about the days alone,
  // without the text held so far, and adds the same answer below it.
  expect((await fold()).failed).toHaveLength(7);
  expect((await fold()).folded).toHaveLength(7);
  expect(read('longterm.md')).toBe(`${KNOWN}\n${DAY}\n`);
  expect(asked[1]).not.toContain('已有长期印象\n');
  expect(names()).toEqual(['2026-02-08.md', '2026-02-09.md']);
});

// The same second way for the summary of a day: the kept fragment outlives the refused answer, and
// its next notes are appended to the body instead of being merged into it.
test('notes that would take away what the day holds are added to it the next time', async () => {
  const files = {
    [`daily/${TODAY}.md`]: `## ${TODAY}\n\n${KNOWN}\n`,
    'untold/1.json': JSON.stringify({ dateStr: TODAY, transcript: `用户：${DAY.repeat(3)}` }),
  };
  const { summarizeLeft, read } = memory(files, DAY, DAY);
  await summarizeLeft();
  expect(read(`daily/${TODAY}.md`)).not.toContain(DAY);
  await summarizeLeft();
  expect(read(`daily/${TODAY}.md`)).toBe(`## ${TODAY}\n\n${KNOWN}\n${DAY}\n`);
});

/**
 * A function and not a value, because the body of a Response can be read only once and several
 * questions get this answer. The status is 200: just the finish reason tells that the text was
 * held back.
 */
const withheld = () => Response.json({ choices: [{ message: { content: '' }, finish_reason: 'content_filter' }] });

test('days that the service finds unfit keep no later ones out of the long-term text', async () => {
  const files = { 'longterm.md': KNOWN, 'daily/2026-02-01.md': '- 不能说的事', 'daily/2026-02-02.md': DAY };
  const { fold, read, names } = memory(files, withheld, withheld, withheld, DAY);
  // Awaited in turn, as each pass depends on how the one before it ended. The first takes nothing,
  // the second just the earliest day, so that the later day gets a chance of its own.
  const folded = [await fold(), await fold(), await fold(), await fold()].map((result) => result.folded);
  expect(folded).toEqual([[], ['2026-02-01'], [], ['2026-02-02']]);
  // No answer held "不能说的事": the day that could not be summarized went in with its own words.
  expect(read('longterm.md')).toBe(`${KNOWN}\n- 不能说的事\n${DAY}\n`);
  expect(names()).toEqual([]);
});

test('a talk that the service finds unfit keeps no other one from being remembered, and is given up', async () => {
  const refused = () => Response.json({ error: { message: 'Content Exists Risk' } }, { status: 400 });
  // DAY is the answer that makes a summary. The other three are a text held back, a refusal with
  // status 400 and an empty reply.
  const { keep, summarizeLeft, names, asked } = memory({}, withheld, DAY, refused, '');
  keep('2026-03-03', `用户：${'这件事不能说。'.repeat(9)}`);
  keep('2026-03-04', `用户：${DAY.repeat(3)}`);
  for (let round = 0; round < 4; round++) await summarizeLeft();
  // 2026-03-03 has left nothing, while the later talk has both files that a successful summary
  // writes.
  expect(names()).toEqual(['2026-03-04.md', '2026-03-04.md.fingerprint']);
  expect(asked).toHaveLength(4);
});

// "- 无" counts as success when the day holds nothing yet. It returns before the writes, so there
// is no fingerprint either. On a day that has notes, the same answer is refused.
test('a talk of which nothing is worth keeping leaves no summary', async () => {
  const { summarize, names } = memory({}, '- 无');
  expect(await summarize('用户：今天星期几？'.repeat(9))).toMatchObject({ ok: true });
  expect(names()).toEqual([]);
});

// Four of seven lines go, and the answer is still accepted because the lasting facts are in it.
// Unlike in the summary of a day, lines that were dropped are not appended again.
test('impressions may lose what is over', async () => {
  const over = ['用户二月底要交季度汇报', '用户打算换手机', '用户在等报销批下来', '用户周六去上海看展'];
  const lines = [KNOWN, ...over.map((line) => `- ${line}`)].join('\n');
  const { fold, read } = memory({ 'longterm.md': lines, 'daily/2026-02-01.md': DAY }, `${KNOWN}\n${DAY}`);
  expect(await fold()).toMatchObject({ folded: ['2026-02-01'] });
  expect(read('longterm.md')).toBe(`${KNOWN}\n${DAY}\n`);
});

// The greeting and the closing offer stand outside the list. They are cut away, and the notes
// between them are still accepted.
test('what a model says around its notes is not remembered', async () => {
  const notes = `${KNOWN}\n${DAY}`;
  const files = { 'longterm.md': KNOWN, 'daily/2026-02-01.md': DAY };
  const { fold, read } = memory(files, `好的，整理如下：\n\n${notes}\n\n如果还需要调整，请告诉我。`);
  expect(await fold()).toMatchObject({ folded: ['2026-02-01'] });
  expect(read('longterm.md')).toBe(`${notes}\n`);
});

test('a day that a wrong clock has made is none of the newest, and is folded in', async () => {
  const files = { 'daily/2027-03-05.md': '- 一年后的事', [`daily/${TODAY}.md`]: '- 今天的事' };
  const { told, fold, names } = memory(files, '- 一年后的事情');
  // The future day is put before the others, as if it were the oldest. Sorted by date it would be
  // the newest and take the room of today; its presence also removes "最近 7 天" from the heading.
  expect(told()).toMatch(/^## 近期日记\n### 2027-03-05\n[\s\S]*### 2026-03-05/);
  expect(await fold()).toMatchObject({ folded: ['2027-03-05'] });
  expect(names()).toEqual([`${TODAY}.md`]);
});

test('on a full disk the prompt still has the memory', () => {
  const { told, write } = memory({ 'pinned.md': '- 用户喜欢乌龙茶' });
  // A folder in its place takes no text either.
  write('memory.md/x', '');
  // Replacing memory.md fails and is caught, so the text is returned all the same.
  expect(told()).toContain('乌龙茶');
});

test('what is forgotten stands nowhere any more, and the rest of its line stays', async () => {
  const { unpin, read, memoryDir, told, summarize } = memory(
    {
      'pinned.md': '我的忌口：花生，海鲜。\n平时吃得清淡\n- 用户对花生过敏\n- 用户喜欢乌龙茶\n',
      'longterm.md': '- 用户住在杭州，对花生过敏，喜欢种花\n- 用户不吃花生\n',
      'daily/2026-03-04.md': '## 2026-03-04\n\n- 用户对花生过敏\n- 用户做完了周报\n',
      'untold/1.json': JSON.stringify({ dateStr: TODAY, transcript: '用户：我对花生过敏，帮我订餐' }),
    },
    '- 用户今天说自己对花生过敏\n- 用户订了晚饭',
  );
  // Two facts, so that the test sees one go and the other stay.
  getFactStore(memoryDir).insert('用户对花生过敏');
  getFactStore(memoryDir).insert('用户会游泳');
  // A summary that is under way still knows it.
  const summary = summarize('用户：晚饭订好了吗？我对花生过敏。'.repeat(4));
  // Called while the summary is still on its way with an answer that names the allergy. What is
  // forgotten now must not come back when that answer is written.
  const result = await unpin('花生');
  await summary;
  expect(result).toMatchObject({
    success: true,
    message: expect.stringMatching(
      /^已忘记 \d 条（剩余 1 条置顶记忆），包括2026-03-04 的日记、长期印象、事实记忆里的$/,
    ),
    data: { remaining: 1 },
  });
  // A line loses just the clause with the word, and keeps its opening and punctuation. Lines
  // without "- " are edited as well but don't count as pins, hence the one that remains.
  expect(read('pinned.md')).toBe('我的忌口：海鲜。\n平时吃得清淡\n- 用户喜欢乌龙茶\n');
  expect(read('longterm.md')).toBe('- 用户住在杭州，喜欢种花\n');
  expect(read('untold/1.json')).toContain('帮我订餐');
  // Polled, because the summary of today may be written and corrected after unpin has given its
  // result.
  await expect.poll(() => read(`daily/${TODAY}.md`)).toBe(`## ${TODAY}\n\n- 用户订了晚饭\n`);
  expect(getFactStore(memoryDir).listFacts().facts).toMatchObject([{ content: '用户会游泳' }]);
  for (const name of ['memory.md', 'untold/1.json']) expect(read(name)).not.toContain('花生');
  expect(told()).not.toContain('花生');
});

// "不喜欢咖啡" contains "喜欢咖啡", so a plain search for the text would forget both pins.
test.each([
  ['喜欢咖啡', '- 用户不喜欢咖啡\n'],
  ['不喜欢咖啡', '- 用户喜欢咖啡\n'],
])('of two pins that say the contrary, "%s" forgets one', async (content, rest) => {
  const { unpin, read } = memory({ 'pinned.md': '- 用户喜欢咖啡\n- 用户不喜欢咖啡\n' });
  await unpin(content);
  expect(read('pinned.md')).toBe(rest);
});

test.each([
  ['花生', '- 用户对花生过敏，不吃香菜', '- 不吃香菜'],
  ['- 用户不吃香菜，爱喝茶', '- 用户不吃香菜，爱喝茶', ''],
  ['不吃香菜，爱喝茶', '- 用户怕辣，不吃香菜，爱喝茶', '- 用户怕辣'],
  ['java', '- 用户在学 Java\n- 用户会写 JavaScript', '- 用户会写 JavaScript'],
  ['用户欠陈浩500元', '- 用户欠陈浩 500 元\n- 用户欠陈浩 5000 元', '- 用户欠陈浩 5000 元'],
  ['10.0.0.5', '- 测试库在 10.0.0.5\n- 正式库在 10.0.0.50', '- 正式库在 10.0.0.50'],
])('forgetting "%s" takes just that, wherever it stands', async (content, before, after) => {
  // The same text in both files, which must come out alike whether it was pinned or folded in.
  const { unpin, read } = memory({ 'pinned.md': before, 'longterm.md': before });
  await unpin(content);
  expect([read('pinned.md'), read('longterm.md')]).toEqual([after, after]);
});

test('what stays of a line is named: it may speak of what was forgotten', async () => {
  const { unpin } = memory({ 'longterm.md': '- 用户的妈妈住在绍兴，生日是八月初六\n' });
  // The birthday has lost the person it belongs to. The rest is returned so that the caller can
  // decide whether it should go too.
  expect(await unpin('用户的妈妈住在绍兴')).toMatchObject({ data: { left: ['- 生日是八月初六'] } });
});

test('what a keyword took along is named: it may have nothing to do with what was to be forgotten', async () => {
  const { unpin, memoryDir } = memory({
    'pinned.md': '- 用户的生日是 3 月 5 日\n',
    'longterm.md': '- 用户和妈妈常通电话，妈妈的生日是 5 月 1 日\n- 用户喜欢乌龙茶\n',
  });
  getFactStore(memoryDir).insert('用户过生日要吃面');
  // Full lines, in the order of pins, long-term text and facts. The match needs the same length
  // and order, and a fact has no "- " in front.
  const forgotten = ['- 用户的生日是 3 月 5 日', '- 用户和妈妈常通电话，妈妈的生日是 5 月 1 日', '用户过生日要吃面'];
  expect(await unpin('生日')).toMatchObject({ data: { forgotten } });
});

test('a fact is also found as it was told, but not its contrary', async () => {
  const { unpin, read } = memory({
    'pinned.md': '- 用户喜欢吃辣\n',
    'longterm.md': '- 用户说自己喜欢吃辣，爱喝汤\n- 用户特别喜欢吃辣\n- 饮食：喜欢吃辣\n- 用户的猫不喜欢吃辣\n',
  });
  // Matches with "说自己", "特别" or a label in between, and in the first line just that clause goes.
  // The cat's dislike stays: it has another subject and the opposite sense.
  await unpin('用户喜欢吃辣');
  expect(read('longterm.md')).toBe('- 爱喝汤\n- 用户的猫不喜欢吃辣\n');
  // Nor what is only a part of it.
  await unpin('用户的猫不喜欢吃辣和洗澡');
  // What was asked for says more than the line does. A line that holds just one part of it is not
  // a match.
  await unpin('用户爱喝汤和看电影');
  expect(read('longterm.md')).toContain('- 爱喝汤');
});

test('what speaks of it in other words is named, with its place', async () => {
  const { unpin } = memory({ 'longterm.md': '- 用户非常喜欢喝乌龙茶\n' });
  // "非常" and "喝" make it too different to delete, but near enough to report. The result names the
  // place and the line, and removes nothing.
  expect(await unpin('用户喜欢乌龙茶')).toMatchObject({
    message: '没有找到匹配的永久记忆。相近的内容还在：长期印象',
    data: { removed: 0, still: [{ place: '长期印象', text: '- 用户非常喜欢喝乌龙茶' }] },
  });
});

test.each(['用户', '茶'])('"%s" alone forgets no diary', async (content) => {
  const { unpin, read } = memory({ 'longterm.md': '- 用户喜欢喝茶\n' });
  // A word this general would empty whole diaries, so the matches are reported and left alone.
  expect(await unpin(content)).toMatchObject({ data: { removed: 0, still: [{ place: '长期印象' }] } });
  expect(read('longterm.md')).toBe('- 用户喜欢喝茶\n');
});

test('a conversation doesn’t bring back what was forgotten in it', () => {
  // Builds the assistant's call as a transcript meets it, with the arguments as a JSON string.
  const forgetting = (content: string): ChatMessage => {
    const call = { name: 'unpin_memory', arguments: JSON.stringify({ content }) };
    return { role: 'assistant', content: '', tool_calls: [{ id: 'a', type: 'function', function: call }] };
  };
  const messages: ChatMessage[] = [
    { role: 'user', content: '忘掉我喜欢乌龙茶这件事，再帮我写周报' },
    forgetting('用户喜欢乌龙茶'),
    { role: 'assistant', content: '好，你喜欢乌龙茶的事忘掉了。周报写好了。' },
  ];
  // The request comes before the call that forgets, so a loose match on "Java" would also take the
  // user's line about JavaScript.
  messages.push({ role: 'user', content: 'JavaScript 那边也改一下' }, forgetting('Java'));
  const text = transcriptOf(messages);
  expect(text).toContain('JavaScript');
  expect(text).not.toContain('乌龙茶');
  // Forgetting works by clause here too: the other half of the user's sentence and the assistant's
  // news about the report stay.
  expect(text).toContain('再帮我写周报');
  expect(text).toContain('周报写好了');
});

test('the prompt gets pins first, then the newest days, then the long-term text, within its budget', () => {
  const { told, write, has, memoryDir } = memory();
  expect(told()).toBe('');
  write('pinned.md', '手写的\n- 甲\n');
  write('longterm.md', `${'- 一条印象\n'.repeat(30)}`);
  // Days of 60, 900 and 900 characters fit the default budget together. They are chosen from the
  // newest back but shown oldest first.
  for (const [i, length] of [60, 900, 900].entries())
    write(`daily/2026-03-0${3 + i}.md`, `## 2026-03-0${3 + i}\n\n${'日'.repeat(length)}`);
  const whole = told();
  expect(whole).toMatch(
    /^## 置顶记忆（用户明确要求记住，永久有效）\n手写的\n- 甲\n\n## 近期日记（最近 7 天）\n### 2026-03-03\n日{60}\n\n### 2026-03-04\n日{900}\n\n### 2026-03-05\n日{900}\n\n## 长期印象\n- 一条印象\n/,
  );
  // The text is the same as in memory.md, so the file isn't written again.
  expect(assemble(memoryDir, { now: TODAY }).written).toBe(false);

  // The newest day is cut, no older one follows, and the impressions end with a whole line.
  const short = told({ budget: 300 });
  // The heading and 900 characters make 915, cut to four fifths (732 at first) until they fit. The
  // long-term text has its share set aside before that, or the day would leave it no room.
  expect(short).toMatch(/### 2026-03-05\n日{100,400}\n\n## 长期印象\n(?:- 一条印象\n)+$/);
  expect(short).not.toContain('2026-03-04');
  write('pinned.md', Array.from({ length: 50 }, (_, i) => `- ${i} ${'钉'.repeat(100)}\n`).join(''));
  // Fifty pins go beyond the 800 tokens for this section. The oldest give way first, so the list
  // begins somewhere in the thirties.
  expect(told()).toMatch(/永久有效）\n- 3\d 钉/);
  for (const name of ['pinned.md', 'longterm.md', 'daily']) rmSync(join(memoryDir, name), { recursive: true });
  expect(told()).toBe('');
  // With nothing to remember, memory.md is removed, so no earlier text stays behind in it.
  expect(has('memory.md')).toBe(false);
});

test('pinned facts that the prompt has no room for are counted there, and found by a search', async () => {
  const { told, pin, memoryDir } = memory({
    'pinned.md': ['- 用户对花生过敏', ...Array.from({ length: 12 }, (_, i) => `- ${i}${'钉'.repeat(150)}`)].join('\n'),
  });
  const text = told();
  expect(text).not.toContain('花生');
  expect(text).toMatch(/\n（还有 \d 条更早的没有列出来/);
  // The limit of 800 covers the lines and the note about those left out. The heading is added
  // after the check, and the bound leaves room for it.
  expect(estTokens(text)).toBeLessThan(830);
  expect(await pin('用户喜欢乌龙茶')).toMatchObject({ message: expect.stringMatching(/最早的 \d 条不再每次带上/) });
  const search = (query: string) => new SearchMemoryTool().call({ query }, toolContext({ memoryDir }));
  // Total counts facts, of which there are none. The pin comes back separately and without its "-
  // ".
  expect(await search('花生')).toMatchObject({ data: { total: 0, pinned: ['用户对花生过敏'] } });
  // This pin is the newest and already in the prompt, so the search doesn't offer it again.
  expect(await search('乌龙茶')).toMatchObject({ message: '没有找到与「乌龙茶」相关的事实' });
});

test('a long text that the user has written beside the pins keeps none of them out', () => {
  // 1800 characters in one line, more than the section may hold. Such a line is set aside first;
  // if the oldest simply gave way until the rest fitted, the allergy would go before it.
  const { told } = memory({ 'pinned.md': `- 用户对花生过敏\n${'我的忌口说来话长。'.repeat(200)}\n` });
  expect(told()).toMatch(/永久有效）\n- 用户对花生过敏\n（还有 1 条/);
});

test('what the user wants remembered is pinned once, and forgotten by a word', async () => {
  const { pin, unpin, read } = memory({ 'pinned.md': '手写的\n' });
  // The line break becomes a space, as each pin is one line of the file. The handwritten line is
  // kept but not counted.
  expect(await pin('用户喜欢\n乌龙茶')).toMatchObject({
    message: '已永久记住（当前共 1 条置顶记忆）',
    data: { total: 1 },
  });
  expect(read('memory.md')).toContain('- 用户喜欢 乌龙茶');
  // Spaces are ignored in the comparison, so this is the pin that is already there.
  expect(await pin('用户喜欢乌龙茶')).toMatchObject({ success: true, data: { duplicate: true } });
  expect(await pin(' \n')).toMatchObject({ success: false, error: '内容为空' });
  expect(await pin('长'.repeat(201))).toMatchObject({ success: false, error: expect.stringContaining('最多 200 字') });
  await pin('长'.repeat(200));
  expect(read('pinned.md')).toBe(`手写的\n- 用户喜欢 乌龙茶\n- ${'长'.repeat(200)}\n`);
  // 48 more, from 2 to 49, which with the two before them make the 50 that are allowed.
  for (let i = 2; i < 50; i++) await pin(`事实 ${i}`);
  expect(await pin('第五十一条')).toMatchObject({
    success: false,
    error: expect.stringContaining('永久记忆已满 50 条'),
  });
  // Nothing matches, so pins are offered to choose from, 20 of the 50.
  expect(await unpin('咖啡')).toMatchObject({ success: true, data: { removed: 0, candidates: { length: 20 } } });
  // For pins a single character is enough. It takes the 48 numbered facts and leaves the two
  // others.
  expect(await unpin('事')).toMatchObject({ message: '已忘记 48 条（剩余 2 条置顶记忆）' });
  // The words of the request around the fact, "忘掉" and "这件事", are not part of what is looked for.
  expect(await unpin('忘掉用户喜欢 乌龙茶这件事')).toMatchObject({ data: { removed: 1, remaining: 1 } });
  expect(await new PinMemoryTool().call({ content: '甲' }, toolContext())).toMatchObject({ success: false });
});

test('what cannot be read just now is not replaced', async () => {
  const { pin, unpin, summarize, fold, write, names, told } = memory({}, '- 甲');
  // A folder in the place of a file can't be read either.
  write('pinned.md/x', '');
  write(`daily/${TODAY}.md/x`, '');
  write('daily/2026-01-01.md/x', '');
  // A read that fails for another reason than a missing file must not pass for an empty one: the
  // write after it would replace the pins with just the new one.
  expect(await pin('甲')).toMatchObject({ success: false, error: expect.stringContaining('EISDIR') });
  expect(await unpin('甲')).toMatchObject({ success: false });
  // The day is read before the model is asked, so the call rejects without a question and without
  // a write.
  await expect(summarize('话'.repeat(50))).rejects.toThrow('EISDIR');
  await expect(fold()).rejects.toThrow('EISDIR');
  expect(names()).toHaveLength(2);
  // The prompt is built with the tolerant reader, for which what can't be read is empty. It goes
  // without the text instead of failing.
  expect(told()).toBe('');
});
