/*
 * Checks which mood is heard in short Chinese messages, and how a mood gets into the log. The
 * samples are grouped by the signal they must give, with the neutral group holding look-alikes
 * such as jokes, other people's feelings and moods that have passed. The remaining tests cover
 * quoted lines, very long input and the limits of the log.
 */
import { expect, test } from 'vitest';
import { detectEmotionSignal, withEmotion } from './emotion';

/** Separated by blanks, as people write them. */
const MEANT: Record<string, string> = {
  distress: `又焦虑又快崩溃了 不知道该往哪个方向走 我真的撑不住了 今天又被骂了真的撑不住了 没有人理解我 活着没意思 我不想活了 有时候想一死了之
    我活不下去了哈哈 好绝望 感觉自己什么都做不好 外婆走了，我好难受，感觉活不下去 要是能消失就好了 脑子里一直有自杀的念头 没有我大家会更好`,
  wronged: '被冤枉了，好气 今天被领导冤枉了，好委屈 没人懂我',
  angry: '烦死了，也担心 气死我了 老板让我好生气 室友又不洗碗，气死我了',
  anxious: '焦虑到崩溃 有点忐忑 我好怕啊 有点迷茫 明天面试，好紧张 我很担心考试考不过 一想到上班就焦虑',
  sad: '跟周岩分了 很失落 怎么都开心不起来 猫走了，我好伤心 我开心不起来，好难过 他不喜欢我了，好难过 跟男朋友吵架好难过 外婆去世了，哭了一周 为什么我这么难过',
  tired: '好累 加班到十点，累死了 工作压力好大 怎么这么累啊 心累 上了一天班累死了',
  neutral: `跟同事把活分了 她哭了，我也哭了 作业写完了！ 晚饭也做完了 昨天好累啊，今天满血复活 番茄钟跑完了，舒服 累计消费多少了 今天一点都不累 周末不安排事情 签证怎么办理 上个月我是不是很焦虑
    程序又崩溃了，帮我看看 手机电量撑不住一天 这道题好难 又失败了，再来一次 时间有点紧张，帮我排一下 推荐一首伤心的歌 难过的时候听什么歌好
    朋友很难过，我该怎么安慰她 他说他撑不住了，我要怎么帮他 我妈最近很焦虑，怎么劝她 你累吗 别生气嘛 我不难过了 想死你了 跳楼价的羽绒服 多肉活不下去了，浇水太多了吗
    很累但是很开心 累死了哈哈哈 看了《绝望主妇》 把“我好累”翻译成英文 没办法，太好吃了 烤面包又失败了 想放弃这个方案，换一个 没事了，刚才有点难过，现在好了 这家店东西太苦了`,
};

// Blanks and line breaks both separate samples, so a sample can't contain either; commas are fine.
test.each(Object.entries(MEANT).flatMap(([signal, texts]) => texts.split(/\s+/).map((text) => [text, signal])))(
  '"%s" sounds %s',
  (text, signal) => {
    expect(detectEmotionSignal(text!)).toBe(signal);
  },
);

test('a quoted feeling is somebody else’s', () => {
  expect(detectEmotionSignal('> 我好难过\n\n这句英文怎么说')).toBe('neutral');
  // Without removing the quote first, its laughter would make the whole message count as light and
  // hide the sadness.
  expect(detectEmotionSignal('> 哈哈哈\n\n我好难过')).toBe('sad');
});

test('no text holds it up', () => {
  // These run to 200,001 or 300,001 characters without punctuation. The clause limit of 40 keeps
  // them away from the nested repetitions in the feeling patterns.
  for (const words of ['真的是', '我好', '累死我', '哭我'])
    expect(detectEmotionSignal(`${words.repeat(100_000)}吗`)).toBeDefined();
});

test('the log keeps the last 30 low moods', () => {
  const now = new Date('2026-03-07T23:30:00');
  const log = Array.from({ length: 30 }, (_, ts) => ({ ts, signal: 'sad' as const, date: '2026-03-01' }));
  // The 31st entry pushes out the one with `ts` 0.
  expect(withEmotion(log, 'tired', now)).toEqual([
    ...log.slice(1),
    { ts: now.getTime(), signal: 'tired', date: '2026-03-07' },
  ]);
  expect(withEmotion(log, 'neutral', now)).toBeNull();
  // An entry with `ts` 7 is already there, so the same message isn't logged twice.
  expect(withEmotion(log, 'sad', new Date(7))).toBeNull();
});
