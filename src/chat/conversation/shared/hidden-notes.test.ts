/*
 * Checks, on whole sentences, when a message gets hidden instructions for the model and when a
 * reply passes for a record that was made. The same lists go through `hiddenNotes` and
 * `claimsWrite`, because both judge the user's words by the same rules and should agree on what is
 * an entry, a question or mere talk. A pattern changed for one sentence easily breaks another, so
 * new wordings belong in these lists.
 */
import { expect, test } from 'vitest';
import type { TransactionRecord } from '../../../shell/store/shared/records';
import { claimsDeed, claimsWrite, isBooked, typedText } from './entry-words';
import { hiddenNotes, withoutHiddenNotes } from './hidden-notes';
import { QUICK_COMMANDS } from './quick-commands';

test.each([
  ['今天午饭20', 'default', ['@@ACTION_START']],
  ['记得吃饭', 'default', ['@@ACTION_START']],
  ['想吃饭', 'default', []],
  ['@quick 午饭20', 'custom', []],
  ['以后说话正式一点', 'default', []],
  ['以后说话正式一点', 'custom', ['update_custom_persona']],
  ['> 你应该早点睡\n\n为什么', 'custom', []],
  ['你应该帮我记账', 'custom', ['@@ACTION_START', 'update_custom_persona']],
])('behind "%s" (%s) the model is told of %j', (text, persona, parts) => {
  const notes = hiddenNotes(text, persona);
  // Each note holds its own marker once, and the action note comes first, so the matches list the
  // notes in order.
  expect(notes.match(/@@ACTION_START|update_custom_persona/g) ?? []).toEqual(parts);
  expect(withoutHiddenNotes(text + notes)).toBe(text);
});

// A stated sum decides alone, whatever the reply says: "今天打车 15". Otherwise the reply has to claim
// something, and a question counts only if another clause asks to write, as "写进日记里" does behind
// "总结一下今天".
test.each([
  ['你好', '已经帮你记上啦', true],
  ['一杯咖啡', '帮你把这杯咖啡记下了', true],
  ['今天打车 15', '路上堵吗', true],
  ['明天去复诊', '我已经帮你把「复诊」加到明天的任务里了，记得去哦', true],
  ['在吗', '你好呀', false],
  ['帮我总结一下今天', '今天已记录一篇日记，辛苦啦', false],
  ['总结一下今天的日记和记账', '今天已记录一篇日记', false],
  ['总结一下今天，写进日记里', '已写入今天的日记', true],
])('"%s" and the answer "%s" look like a record that was made: %s', (typed, reply, claims) => {
  expect(claimsWrite(reply, typed)).toBe(claims);
});

test('what was done for the user is told apart from what they did, and from offers', () => {
  for (const claim of [
    '三条没做完，我帮你把它们都挪到明天了，记得看',
    '我已经帮你把总结写进今天的日记里啦～',
    '已经帮你把单词目标调整为每天50个，书延期到1月31日。',
  ])
    expect(claimsDeed(claim)).toBe(true);
  // The last one has neither "了" behind the deed nor "已" before "帮你"; the third claim above lacks
  // "了" too, but its "已经帮你" is enough.
  for (const report of [
    '工资入账 9850 元，账也都记上了。',
    '要不要我帮你把它们挪到明天？',
    '我帮你把单词调到每天 15 个',
  ])
    expect(claimsDeed(report)).toBe(false);
});

test('a sum that is in the books of the day needs no entry', () => {
  const bill = { date: '2026-03-05', amount: 138 } as TransactionRecord;
  // Whole numbers are compared, not digits: 38 is no part of 138, and 13.8 isn't 138.
  expect(['晚饭138', '晚饭38', '打车 13.8'].map((typed) => isBooked(typed, [bill], '2026-03-05'))).toEqual([
    true,
    false,
    false,
  ]);
  expect(isBooked('晚饭138', [bill], '2026-03-06')).toBe(false);
});

/**
 * Split at white space, so a sentence here can't contain any. In "我工资8000，房租2500贵不贵" the second
 * clause is dropped as a question and the first as its premise, which leaves no sum.
 */
const QUESTIONS = `12月餐饮花了多少 这个月花了多少？ 上周咖啡一共花了几块 今天的账记了吗 刚才那笔记上了吗 午饭20记上没
  你帮我记上打车的23了吗 有没有帮我记午饭20 咖啡是不是买太多了 上次午饭20那笔，是哪天的 怎么记账 帮我看看这个月花了多少
  能不能告诉我这个月停车花了多少 早餐20块算贵吗 这周写了几篇日记 刚刚那个咖啡12块不用记了 昨天买菜是46还是64来着
  餐饮预算1500够吗 这月餐饮超了1500没有 房租几号交 帮我总结一下今天
  年夜饭一桌1500你觉得贵不贵 如果每天咖啡20，一年是多少 打车花的多还是地铁花的多 发工资到现在用了几千了 今天的花费汇总一下
  打车费一共有300了吧 奶茶每天15块，一个月要花多少 推荐一家100以内的餐厅
  这个月餐饮比上月多了200，为什么 20块的午饭算便宜吧 打车去公司要30，地铁只要4，选哪个
  我多久没写日记了 我多久没记账了 我工资8000，房租2500贵不贵 我月薪9000，房租3000合适吗 我房租2800，工资1万2够不够花`;

// The quoted message stands apart from the list because its line breaks would split it.
test.each([...QUESTIONS.split(/\s+/), '> 午饭20\n\n这笔对吗'])('"%s" asks for no entry', (typed) => {
  expect(hiddenNotes(typed, 'default')).toBe('');
  for (const reply of ['一共 120 元', '已经记录了 3 笔', '昨天已经记上啦'])
    expect(claimsWrite(reply, typed)).toBe(false);
});

/**
 * "我今天打车花了23，贵不贵" also ends in a question, but "今" and "花" keep its first clause from being a
 * premise, so the 23 counts.
 */
const ENTRIES = `午饭20 打车15块 能帮我记一笔打车23吗？ 帮我把午饭20记上好吗 这个月花了多少？再记一笔打车23
  午饭20，这个月餐饮花了多少了 今天打车花了23，这个月交通一共多少？ 昨晚夜宵花了58忘了记 早餐8块5 别忘了记午饭20
  12月3号的房租2500补记一下 地铁3号线，花了4块 昨天那笔午饭改成25 午饭：20 那就记午饭20吧 午饭20，记一下吧 最后还是打车花了23 你能不能帮我把今天打车的23记进去
  我今天打车花了23，贵不贵 我刚付了房租2500，这个月还剩多少`;

test.each(ENTRIES.split(/\s+/))('"%s" asks for one', (typed) => {
  expect(hiddenNotes(typed, 'default')).toContain('@@ACTION_START');
  // "好嘞" claims nothing, so the sum in the user's words has to decide.
  expect(claimsWrite('好嘞', typed)).toBe(true);
});

test.each([
  '打车15分钟就到了',
  '地铁3号线人好多',
  '公交坐了2站',
  '明天6:30吃早餐',
  '咖啡喝了3杯睡不着',
  '我想开始记账',
])('where "%s" only tells something, an offer and a count are no entries', (typed) => {
  // The first two match a claim but are ruled out as offers, by the final "吗" and by "告诉我"; in the
  // third, the number behind "记录了" rules it out.
  for (const reply of ['要我帮你记上吗？', '告诉我金额，我帮你记一笔', '今天已经记录了 3 笔'])
    expect(claimsWrite(reply, typed)).toBe(false);
});

const TALK = `早餐吃了3根油条，好撑 晚饭后散步走了8000步 停车停在B2层，怕忘 工资8500，每月存多少好 奶茶15一杯，贵不贵
  没睡。吃了包薯片。我是不是很蠢 晚上吃什么好呢 忘带伞了 打车等了20分钟 我记得你说过喜欢下雨天 喝了两杯咖啡睡不着
  最近记性好差 今天心情不错 帮我想想送她什么礼物 昨天删了他微信 修改了五遍方案 地铁2号线坏了 晚餐约在7点 买件衣服后悔了`;

test.each(TALK.split(/\s+/))('"%s" is talk', (typed) => {
  expect(hiddenNotes(typed, 'default')).toBe('');
  for (const reply of ['嗯嗯，我懂', '你今天已经记了日记，真棒']) expect(claimsWrite(reply, typed)).toBe(false);
});

test('what a button of the application asks is not taken for typed', () => {
  for (const request of Object.values(QUICK_COMMANDS)) {
    expect([typedText(request), typedText(`> 写日记\n> 记一笔\n\n${request}`)]).toEqual(['', '']);
    // Only the request itself is cut out; the line breaks before it stay, hence the trim.
    expect(typedText(`奶茶 12\n\n${request}`).trim()).toBe('奶茶 12');
  }
  expect(typedText('> 引用\n\n记一笔')).toBe('> 引用\n\n记一笔');
});
