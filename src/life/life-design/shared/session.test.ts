/*
 * Follows a life design session from its first message to the finished blueprint. It covers what
 * fits into a model turn or a digest, how chapters move the session's stage, what the prompts add,
 * and how a chapter's text is tidied. The session functions return a new session, so each step has
 * to work on the result of the one before.
 */
import { expect, test } from 'vitest';
import type { LifeDesignSession } from '../../../shell/store/shared/records';
import {
  BLUEPRINT_CHAPTERS,
  blueprintFileName,
  blueprintToMarkdown,
  createBlueprintRecord,
  withoutHeading,
} from './chapters';
import { chapterPrompt, turnMessages, welcomeBack } from './prompts';
import {
  asksToGoOn,
  buildAPIMessages,
  buildDigest,
  createSession,
  isInterrupted,
  missingChapters,
  withChapter,
  withMessage,
} from './session';
import { writtenChapter } from './written-chapter';

/** Messages of these lengths, oldest first, the user's and Lorwen's in turn. */
const talk = (...lengths: number[]): LifeDesignSession =>
  lengths.reduce(
    (session, length, index) =>
      withMessage(session, { role: index % 2 ? 'assistant' : 'user', content: '话'.repeat(length) }),
    createSession(),
  );
/**
 * Together 20,000 characters, which leaves exactly 4,000 of a turn's budget of 24,000.
 */
const twelve = [...Array(11).fill(1000), 9000];

// The first row goes over the budget, but twelve messages are sent regardless. In the second,
// 4,000 more characters reach 24,000 exactly and still fit. In the third, 4,001 are one too many,
// and the loop stops there, so the older message of 10 characters isn't sent either.
test.each([
  ['twelve are sent whole', talk(30_000, ...Array(11).fill(1)), 12],
  ['one more fits exactly', talk(10, 4001, 4000, ...twelve), 13],
  ['the first that is too long ends it', talk(10, 4001, ...twelve), 12],
])('the newest messages go into a turn: %s', (_, session, count) => {
  expect(buildAPIMessages(session)).toHaveLength(count);
});

test('a long conversation keeps its beginning and its end for the chapters, without those written before', () => {
  // The chapter is also a message of the session, but the digest skips that kind, so only the
  // user's words are left.
  const short = withChapter(talk(3), '第一章的正文');
  expect(buildDigest(short)).toBe('用户：话话话');
  const texts = ['开头', '中间', '结尾'].map((word) => word.repeat(10));
  const long = texts.reduce((session, content) => withMessage(session, { role: 'user', content }), createSession());
  const whole = buildDigest(long);
  expect(buildDigest(long, whole.length)).toBe(whole);
  // The whole is 73 characters long. A cap of 72 keeps 36 from each end, and the note between them
  // comes on top. The s flag lets the dots run across line breaks.
  expect(buildDigest(long, whole.length - 1)).toMatch(/^用户：开头.*\n\n……（中间部分对话略）……\n\n.*结尾$/s);
  // A session without messages counts as an empty conversation.
  expect(buildDigest({} as LifeDesignSession)).toBe('');
});

test('chapter by chapter a blueprint becomes whole', () => {
  let session = talk(1);
  // All seven chapters are missing, yet nothing is interrupted, because the stage is still
  // "design".
  expect([missingChapters(session), isInterrupted(session)]).toEqual([7, false]);
  for (let written = 1; written <= 7; written++) {
    session = withChapter(session, `正文${written}`);
    // The seventh chapter sets the stage to "done", which ends the interruption.
    expect([missingChapters(session), isInterrupted(session)]).toEqual([7 - written, written < 7]);
  }
  expect(session.stage).toBe('done');
  expect(session.messages.at(-1)).toMatchObject({ kind: 'chapter', content: '## 7. 失败免疫\n\n正文7' });

  const record = createBlueprintRecord(session.blueprint!.chapters, new Date(2026, 2, 5, 23).getTime());
  const [first, second] = BLUEPRINT_CHAPTERS;
  // Given a string, toMatch looks for it as a part, so the chapters after the second don't matter
  // here.
  expect(blueprintToMarkdown(record)).toMatch(
    `# 个人人生设计蓝图\n\n> Lorwen · 2026-03-05\n\n## 1. ${first!.title}\n\n正文1\n\n## 2. ${second!.title}\n\n正文2\n`,
  );
  expect(blueprintFileName(record)).toBe('Lorwen人生设计蓝图_20260305.md');
});

test('only a plain "go on" writes the next chapter without the model', () => {
  expect(['继续！', '接着写 ~', ' 继续蓝图。'].filter(asksToGoOn)).toHaveLength(3);
  // The pattern covers the whole text and allows only punctuation or spaces at its end; one more
  // word, even "吧", leaves the message to the model.
  expect(['继续吧', '继续，但先改第一章', '写'].filter(asksToGoOn)).toEqual([]);
});

test('the model hears of a blueprint that is half written, and the session does not', () => {
  // One chapter is written and the user's message is the newest, so the note is attached to that
  // turn.
  const session = withMessage(withChapter(talk(2), '正文'), { role: 'user', content: '先聊点别的' });
  expect(turnMessages(session).at(-1)?.content).toMatch(
    /^先聊点别的\n\n\[系统：.*已经写了 1 章，一共 7 章.*start_life_blueprint/,
  );
  expect(turnMessages(talk(2)).at(-1)?.content).toBe('话话');
  // An instruction becomes the last turn by itself, and the note about the unfinished blueprint is
  // left off.
  expect(turnMessages(session, '[系统：开场]').at(-1)).toEqual({ role: 'user', content: '[系统：开场]' });
  // The last question, not the last chapter.
  expect(welcomeBack(withChapter(talk(1, 201), '正文'))).toContain(`最后一个问题是：${'话'.repeat(200)}……`);
});

test('what is said takes the place of nothing, also where earlier messages have no id', () => {
  // The missing id equals no new one, so the message is added instead of replacing the earlier
  // one.
  const messages = [{ role: 'assistant', content: '上次' }] as LifeDesignSession['messages'];
  const session = withMessage({ ...createSession(), messages }, { role: 'user', content: '接着说' });
  expect(session.messages.map(({ content }) => content)).toEqual(['上次', '接着说']);
});

// A first line goes when it is marked as a heading, with # or bold, and names this chapter. The
// same words as a plain sentence stay, and so does a heading of something else.
test.each([
  ['## 1. 你在这里\n\n正文', '正文'],
  ['**第一章：「你在这里」**\n正文', '正文'],
  ['你在这里。\n\n正文', '你在这里。\n\n正文'],
  ['**一、你在这里**\n正文', '正文'],
  ['### 健康\n正文', '### 健康\n正文'],
])('a chapter has its heading once: %s', (text, content) => {
  expect(withoutHeading(0, text)).toBe(content);
});

test('a chapter knows its day, and what the ones before it say', () => {
  // Five chapters are written, so the next is the sixth. It comes after the chapter with the
  // plans, which is why its prompt asks for actions that fit chapter 5.
  const written = BLUEPRINT_CHAPTERS.slice(0, 5).map(({ title }, index) => ({ index, title, content: `正文${index}` }));
  const first = chapterPrompt('对话', [], '2026-03-05');
  expect(first).toContain('第 1 章「你在这里」');
  expect(first).toContain('今天是 2026-03-05');
  expect(first).not.toContain('已经写过');
  const sixth = chapterPrompt('对话', written, '2026-03-05');
  expect(sixth).toContain('第 6 章「原型行动清单」');
  expect(sixth).toContain('## 5. 三个奥德赛计划\n\n正文4');
  expect(sixth).toContain('和第 5 章选定的原型一致');
});

test('of a written chapter stays what was asked for, without quotations that nobody has said', () => {
  // Around the two sentences worth keeping or checking lie a heading, an introduction, a word
  // count and a closing offer.
  const reply = `## 第一章 你在这里

好的，下面是第一章：

工作 4 分。你说「做完也没人看」，这是实话。你说过「我觉得自己像一颗螺丝钉」，让人心疼。

（字数：1200字）

希望这一章对你有帮助！如果需要修改请告诉我。`;
  // The last argument is what the user has said. "做完也没人看" occurs in it; the screw comparison
  // doesn't, so its whole sentence is removed.
  expect(writtenChapter(0, reply, '每天都在做报表，做完也没人看')).toBe('工作 4 分。你说「做完也没人看」，这是实话。');
});
