/*
 * Checks the way from a shared text to a distilled card: finding and judging the link, building
 * the prompt, reading the model's reply and telling the user how it went. The replies are broken
 * in the ways parseDistillJSON has to survive, and null means that no card can be made of one.
 * Each case stands alone and nothing is fetched, since the link checks work on the text of the
 * address.
 */
import { expect, test } from 'vitest';
import { distillNotice } from './distill-result';
import { distillPrompt, parseDistillJSON, splitImageDescs } from './distillation';
import { assertSafeUrlLite, detectUrl, isVideoUrl, sharedLink, shortHost, sourceLink } from './links';

// The title with inner quotation marks has to come from a mended object: fieldsIn stops at the
// next quotation mark and would give only 说. A list written as one text loses its "1. " and "- ".
// An empty text and a number don't count as points, so that reply gives null.
test.each<[string, string, object | null]>([
  ['in a fence', '好的：\n```json\n{"title":"复利","points":["早开始"]}\n```', { title: '复利', points: ['早开始'] }],
  ['with commas too many', '{"title":"复利","points":["a","b",],}', { points: ['a', 'b'] }],
  ['broken off', '{"title":"复利","points":["早开始","别中断", ],"summary":"时间', { points: ['早开始', '别中断'] }],
  [
    'broken by a quotation mark',
    '{"title":"说"不"","points":["先想"],"tags":["沟通"]}',
    { title: '说"不"', tags: ['沟通'] },
  ],
  ['with its points as one text', '{"title":"复利","points":"1. 早开始\\n- 别中断"}', { points: ['早开始', '别中断'] }],
  ['without a title', '{"points":["a"]}', null],
  ['without points', '{"title":"复利","points":["", 7]}', null],
  ['in words', '这篇文章讲的是复利', null],
])('a reply %s', (_name, reply, fields) => {
  const read = parseDistillJSON(reply);
  if (fields) expect(read).toMatchObject(fields);
  else expect(read).toBeNull();
});

test('what is too long is cut', () => {
  // The first point has 131 characters, over the limit of 120, and ends after its last whole
  // sentence, at 71. The others have no sentence end and are cut at 120. Seven points go in and
  // five stay.
  const points = [`${'点'.repeat(70)}。${'后'.repeat(60)}`, ...Array(6).fill('点'.repeat(130))];
  const reply = { title: '题'.repeat(45), points, summary: '句'.repeat(90), tags: [...'abcd'], curiosityHook: 5 };
  expect(parseDistillJSON(JSON.stringify(reply))).toEqual({
    title: '题'.repeat(40),
    points: [`${'点'.repeat(70)}。`, ...Array(4).fill('点'.repeat(120))],
    summary: '句'.repeat(80),
    tags: ['a', 'b', 'c'],
    curiosityHook: '',
  });
  const prompt = distillPrompt('', '字'.repeat(12_001), ['一张图']);
  expect(prompt).toMatch(/标题：（无）\n\n正文：\n字{12000}\n\n文中插图描述：\n1\. 一张图$/);
});

test('pictures are told apart where the reply does', () => {
  // A line that doesn't begin with a picture's number belongs to the picture before it.
  expect(splitImageDescs('图片1：表格\n第二行\n图片 2: 流程')).toEqual(['图片1：表格\n第二行', '图片 2: 流程']);
  expect(splitImageDescs('**图片1：** 表格\n- 图片2：流程')).toEqual(['**图片1：** 表格', '- 图片2：流程']);
  expect(splitImageDescs('**图片1**：表格\n图片 2（截图）：流程')).toEqual(['**图片1**：表格', '图片 2（截图）：流程']);
  // A reply in one piece may have `most` characters, but at least 500. With the default of 300
  // this one would be cut to 500.
  expect(splitImageDescs('长'.repeat(4000), 12_000)).toEqual(['长'.repeat(4000)]);
  expect(splitImageDescs(' 只有一段 ')).toEqual(['只有一段']);
  expect(splitImageDescs(' ')).toEqual([]);
});

test.each([
  ['见 https://a.example/x。然后', 'https://a.example/x'],
  ['HTTP://A.example/x?q=1&b=2, 好', 'HTTP://A.example/x?q=1&b=2'],
  ['（https://a.example/y）', 'https://a.example/y'],
  ['看这个https://a.example/z！！太好了', 'https://a.example/z'],
  ['https://zhuanlan.zhihu.com/p/123（分享自知乎网）', 'https://zhuanlan.zhihu.com/p/123'],
  ['https://a.example/x看看写得怎么样', 'https://a.example/x'],
  ['https://a.example/x、https://a.example/y', 'https://a.example/x'],
  ['https://a.example/x,https://a.example/y', 'https://a.example/x'],
  ['https://a.example/x…… 「好」', 'https://a.example/x'],
  ['https://a.example/x“好”', 'https://a.example/x'],
  ['https://a.example/x👍', 'https://a.example/x'],
  ['https://a.example/x(看看)', 'https://a.example/x'],
  ['https://a.example看看', 'https://a.example'],
  ['（见https://en.wikipedia.org/wiki/Mercury_(planet)）', 'https://en.wikipedia.org/wiki/Mercury_(planet)'],
  ['(https://zh.wikipedia.org/wiki/水星_(行星))很好', 'https://zh.wikipedia.org/wiki/水星_(行星)'],
  ['https://a.example/杭州%20西湖?q=天气+预报&城市=1看看', 'https://a.example/杭州%20西湖?q=天气+预报&城市=1'],
  ['`https://b23.tv/x`、https://b23.tv/y', 'https://b23.tv/x'],
  ['https://b23.tv/x[doge]~', 'https://b23.tv/x'],
  ['看https://zh.wikipedia.org/wiki/杭州，很美', 'https://zh.wikipedia.org/wiki/杭州'],
  [
    'https://a.example/乔治·华盛顿?q=杭州&to=https://b.example/Zürich#历史',
    'https://a.example/乔治·华盛顿?q=杭州&to=https://b.example/Zürich#历史',
  ],
  ['没有链接', ''],
])('the link in %s', (text, link) => {
  // Chinese characters stay in the link where they follow a sign such as "/", "=" or "#", but end
  // it where they are glued to its Latin end, as in x看看. Mercury_(planet) keeps its own brackets
  // and loses the one that closes the sentence around it. Of two links the first counts, and
  // without one the answer is empty.
  expect(detectUrl(text)).toBe(link);
});

// An empty title and undefined differ: the first is for a link that stands alone, the second for a
// text that says something itself, or holds two links or none.
test.each([
  ['【番茄工作法｜5分钟讲明白】 https://b23.tv/x', '番茄工作法｜5分钟讲明白'],
  ['看看【小明的作品】今天教大家做红烧肉 https://v.douyin.com/x/', '看看【小明的作品】今天教大家做红烧肉'],
  [' https://a.example/x ', ''],
  ['番茄工作法是专注25分钟、休息5分钟。来源 https://a.example/x', undefined],
  ['https://a.example/x 和 https://a.example/y', undefined],
  ['没有链接', undefined],
])('what is meant by %s', (text, title) => expect(sharedLink(text)?.title).toBe(title));

test.each([
  ['https://10.0.0.8/x', '拒绝内网地址'],
  ['http://172.20.1.1', '拒绝内网地址'],
  ['http://2130706433', '拒绝内网地址'],
  ['http://[fd00::1]/', '拒绝内网地址'],
  ['http://localhost:8080', '拒绝本地地址'],
  ['file:///etc/passwd', '仅支持 http/https 链接'],
  ['https://', '无效链接'],
  ['https://fdroid.org', undefined],
  ['http://172.200.1.1', undefined],
])('%s before it is fetched', (link, error) => {
  const check = assertSafeUrlLite(link);
  expect(check.ok ? undefined : check.error).toBe(error);
});

test('where links lead', () => {
  const videos = ['https://v.douyin.com/a', 'https://notdouyin.com', 'https://e.com/?u=b23.tv', 'https://B23.tv/x'];
  // Only the host counts, by whole names and in any case: notdouyin.com is another site, and
  // b23.tv in a query leads nowhere.
  expect(videos.map(isVideoUrl)).toEqual([true, false, false, true]);
  expect(['https://www.e.com/a', 'https://'].map(shortHost)).toEqual(['e.com', '未知来源']);
  expect(['javascript:alert(1)', 'e.com', ' https://e.com/a b'].map(sourceLink)).toEqual([
    '',
    '',
    'https://e.com/a%20b',
  ]);
});

test.each([
  [true, '请先在设置页配置 AI 模型', '没蒸馏成功：请先在设置页配置 AI 模型。已存待补卡，之后打开它点「重新蒸馏」'],
  [false, '网页打不开（HTTP 404）。', '没取到正文：网页打不开（HTTP 404）。已存待补卡，也可以改贴文字或截图'],
])('a card that waits says why, and what helps', (hasText, error, notice) => {
  // The second reason already ends in a full stop, which is dropped so that the notice doesn't
  // show two. hasText picks the advice: distil again, or paste the text instead.
  expect(distillNotice({ ok: true, pending: true, hasText, error })).toEqual([notice, 'warning']);
});

test('a card is plain text, whatever marks the model puts into it', () => {
  const reply = { title: '**复利**', points: ['**先存**：每月一笔', '3*4=12'], summary: '“**慢**”就是快' };
  // Only paired marks go. The single star in 3*4=12 is part of what is said and has to stay.
  expect(parseDistillJSON(JSON.stringify(reply))).toMatchObject({
    title: '复利',
    points: ['先存：每月一笔', '3*4=12'],
    summary: '“慢”就是快',
  });
});
