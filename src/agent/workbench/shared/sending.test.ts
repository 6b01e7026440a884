/*
 * Checks what a task is told of the conversation before it, and what the records of its steps
 * keep. Most tests build a list of messages and process entries by hand, run it through `told` and
 * compare the texts in order. A process entry stands behind the message that asked for it, and its
 * `messageId` ties together the runs of one task. Which tasks are still at work is passed in
 * separately, as `busy`.
 */
import { expect, test } from 'vitest';
import type {
  AgentHistoryEntry,
  AgentHistoryMessage,
  AgentProcessEntry,
  AgentProcessStep,
} from '../../../shell/store/shared/records';
import { stepsOf } from './completed-work';
import { isContinuation } from './continuing';
import { historyFor } from './history';
import { leftBehind } from './left-behind';
import { shortSteps, stepOf } from './steps';

// Letter case and blanks around the text do not matter, but the phrase must open the text and end
// there or at a blank or line break: "继续完善文档" is a new request.
test.each([
  ['继续', true],
  [' Go On ', true],
  ['继续 但只改前端', true],
  ['继续完成\n再测一遍', true],
  ['继续完善文档', false],
  ['请继续', false],
  ['', false],
])('"%s" goes on with a task: %s', (text, expected) => {
  expect(isContinuation(text)).toBe(expected);
});

/**
 * Shared by all tests and raised by each `say` and `work`, so no two calls get the same time.
 * Entries made before the list that holds them are older than their neighbours in it.
 */
let time = 0;
const say = (role: AgentHistoryMessage['role'], content: string): AgentHistoryMessage => ({
  role,
  content,
  timestamp: ++time,
});
const work = (messageId: string): AgentProcessEntry => ({
  type: 'process',
  timestamp: ++time,
  prompt: '',
  messageId,
  steps: [],
});
const told = (entries: AgentHistoryEntry[], own: AgentProcessEntry, busy: AgentProcessEntry[] = [], window = 100_000) =>
  historyFor(entries, own, busy, window).map(({ content }) => content);

test('a task hears nothing of what others still work on, and of each that was given up that it was', () => {
  // The empty `messageId` of `waiting` and `withdrawn` is the same; only being listed as busy
  // tells the queued one from the one taken back.
  const [own, other, waiting, stopped, withdrawn] = ['own', 'other', '', 'stopped', ''].map(work);
  const entries = [
    say('user', '停掉的'),
    stopped!,
    say('system', '已取消'),
    say('user', '自己的'),
    own!,
    say('user', '别人的'),
    other!,
    say('user', '排队的'),
    waiting!,
    say('user', '撤回的'),
    withdrawn!,
    say('user', '做完的'),
    work('done'),
    say('assistant', '好了'),
  ];
  // The task's own request comes last, though others follow it in the list. The system message and
  // the requests of the two busy tasks are missing.
  expect(told(entries, own!, [other!, waiting!])).toEqual([
    '停掉的',
    '（这个任务中断了，没有做完。）',
    '撤回的',
    '（这个任务没有做，用户再提起之前不用管它。）',
    '做完的',
    '好了',
    '自己的',
  ]);
});

test('what a task had done before it was stopped is told, and which one is meant of two', () => {
  const stopped = work('stopped');
  // "make" has succeeded and "ship" was interrupted, so the note may name only the first as done.
  const steps = stepsOf([
    { role: 'assistant', content: '', tool_calls: [{ function: { name: 'bash', arguments: '{"command":"make"}' } }] },
    { role: 'tool', content: '{"success":true,"data":"built"}' },
    { role: 'assistant', content: '', tool_calls: [{ function: { name: 'bash', arguments: '{"command":"ship"}' } }] },
    { role: 'tool', content: '{"success":false,"error":"interrupted"}' },
  ]);
  const own = work('own');
  const [, note] = told([say('user', '发布'), { ...stopped, steps }, say('user', '接着弄吧'), own], own);
  // The `s` flag lets the dots run across line breaks; the note has to end with the output of
  // "make".
  expect(note).toMatch(/没有做完.*不用重做.*make\s+built$/s);
  expect(note).not.toContain('ship');
  // Two requests stand in a row before two tasks, so the note, third in the list, has to quote the
  // one it means.
  const [both] = told([say('user', '甲'), say('user', '乙'), stopped, work('a'), say('assistant', '好了')], own).slice(
    2,
  );
  expect(both).toContain('「乙」');
});

test('a task that follows a finished one knows its files, its commands and the skill in use', () => {
  const steps: AgentProcessStep[] = [
    { kind: 'tool_start', toolName: 'use_skill', args: { skill_name: '周报' } },
    { kind: 'tool_complete', toolName: 'use_skill', success: true, data: { instructions: '第二步：画图' } },
    { kind: 'tool_start', toolName: 'bash', args: { command: 'npm test' } },
  ];
  const filesChanged = { count: 1, added: 1, deleted: 0, files: [{ path: '/w/a.md', added: 1, deleted: 0 }] };
  // The process entry "a" has no steps here: what the next task learns comes from the `meta` of
  // the reply.
  const reply = { ...say('assistant', '好了'), meta: { filesChanged, leftBehind: leftBehind(steps) } };
  const own = work('own');
  const [, , left] = told([say('user', '写周报'), work('a'), reply, say('user', '那个也改了吧'), own], own);
  for (const known of ['/w/a.md', 'npm test', '第二步：画图']) expect(left).toContain(known);
});

test('what a task has answered is told, though its sub-agents are still at work', () => {
  const [own, other] = ['own', 'other'].map(work);
  // Both entries of "other" share one id. The later one is busy, yet the request and the answer
  // between them are still told.
  const entries = [say('user', '能修吗'), work('other'), say('assistant', '能修'), other!, say('user', '那就修'), own!];
  expect(told(entries, own!, [other!])).toEqual(['能修吗', '能修', '那就修']);
});

test('a task that is gone on with is asked for once, and no other hears of it', () => {
  const own = work('a');
  // Three runs with the id "a" are one task. For its own next run only the latest words count;
  // while it is busy, another task hears none of them, and once it is answered, all.
  const entries = [say('user', '写信'), work('a'), say('user', '写信'), work('a'), say('user', '继续'), own];
  expect(told(entries, own)).toEqual(['继续']);
  const other = work('b');
  expect(told([...entries, say('user', '写诗'), other], other, [own])).toEqual(['写诗']);
  expect(told([...entries, say('assistant', '写好了'), say('user', '写诗'), other], other)).toEqual([
    '写信',
    '写信',
    '继续',
    '写好了',
    '写诗',
  ]);
});

test('of a history that is too long the newest go out, four in any case', () => {
  const own = work('own');
  // Each message is one digit repeated 3000 times. Five of them take 5 × 1004 = 5020 of the 5040
  // allowed in the second case; a sixth would not fit. In the first case not even one fits, and
  // four are still sent.
  const entries = [...Array.from({ length: 9 }, (_, at) => say('user', String(at).repeat(3000))), own];
  expect(told(entries, own, [], 100)).toHaveLength(4);
  // 80 % of 6300 hold five messages of 1004.
  expect(told(entries, own, [], 6300)).toHaveLength(5);
});

test('records keep no private data, no passwords, and little of a finished task', () => {
  const finished = { success: true, elapsed: 1, toolCallId: 'c' } as const;
  const diary = { key: 'diaries', data: [{ text: '秘密' }] };
  // The diary's text must not get into the record, nor may what is typed into a terminal below.
  const read = stepOf({ type: 'tool_complete', toolName: 'read_app_data', data: diary, ...finished });
  const typed = stepOf({ type: 'tool_start', toolName: 'terminal', toolCallId: 'c', args: { input: 'hunter2' } });
  const long = stepOf({ type: 'tool_complete', toolName: 'bash', data: 'x'.repeat(9000), ...finished, agentId: 'a' })!;
  expect(JSON.stringify([read, typed])).not.toMatch(/秘密|hunter2/);
  expect(long).toMatchObject({ agentId: 'a', data: expect.stringContaining('完整内容共 9000 字') });
  // A step cut down once is cut again when its task is finished: from 9000 characters to less than
  // 250, as JSON.
  expect(JSON.stringify(shortSteps([long])).length).toBeLessThan(250);
});
