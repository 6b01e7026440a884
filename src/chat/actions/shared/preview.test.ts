/*
 * Pins the exact line that `describeAction` gives for sample actions, that odd field values don't
 * break it, and which question and button `cardTexts` gives a card. The previews share one fixed
 * context, so the expected dates and diary counts change with it.
 */
import { expect, test } from 'vitest';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { ACTION_LABELS, type ChatAction } from './actions';
import { cardTexts } from './card-texts';
import { describeAction } from './preview';

const diary = (id: string, date: string): DiaryRecord => ({ id, date, content: '', timestamp: 1 });
/**
 * Nine records fall in November, yet the month's preview below counts 7: those with a `petdiary_`
 * id aren't to count. Seven is still above the limit of 5, which brings out the warning.
 */
const november = ['1', '2', '3', '4', '5', '6', '7', 'petdiary_1', 'petdiary_2'].map((id) => diary(id, '2026-11-08'));
const context = { today: '2026-12-31', diaries: [...november, diary('8', '2026-12-01')] };

// 41 characters are one more than a diary's preview shows, so 40 and the ellipsis remain. The
// birthday 2-30 exists in no year and drops out, while the null occupation reads as cleared.
test.each([
  [{ type: 'add_transaction', category: '餐饮', amount: 20, note: '午饭' }, '支出 · 餐饮 · ¥20 · 2026-12-31 · 午饭'],
  [{ type: 'add_task', text: '开会', period: 'weekly', priority: 'high' }, '开会（周清单·高优先）'],
  [{ type: 'add_task', batch: true, tasks: [{}, {}] }, '批量创建 2 个任务'],
  [{ type: 'add_diary' }, '2026-12-31 · '],
  [{ type: 'add_diary', content: '雪'.repeat(41) }, `2026-12-31 · ${'雪'.repeat(40)}…`],
  [{ type: 'batch_move_tasks', action: 'mark_all_done', task_ids: ['a'] }, '批量操作 · 全部标记完成（1 条）'],
  [{ type: 'delete_diary', date: '2026-11' }, '2026-11（整月 · 将删除 7 篇日记，超过 5 篇将被拒绝）'],
  [{ type: 'delete_diary', date: '2026-12' }, '2026-12（整月 · 将删除 1 篇日记）'],
  [{ type: 'delete_transaction', id: 'txn_1' }, 'txn_1'],
  [{ type: 'record_mood', mood: 'calm' }, '2026-12-31 · 心情「平静」'],
  [{ type: 'set_user_profile', occupation: null, birthday: '2-30', chronotype: 'night' }, '职业→清空，作息→夜猫子'],
  [{ type: 'add_body_record', weight: 60.5, bodyFat: null }, '2026-12-31 · 体重 60.5kg'],
  [{ type: 'fly' }, '{"type":"fly"}'],
])('%j reads %s', (action, preview) => {
  expect(describeAction(action, context)).toBe(preview);
});

test('no field of a model’s making breaks a preview', () => {
  const fields = 'date content text tasks task_ids title note amount mood birthday occupation folder_name task'.split(
    ' ',
  );
  // `{ toString: 1 }` would make `String()` throw, and `constructor` is a name that plain objects
  // inherit, so a lookup without an own-key check would find a function for it.
  for (const value of [null, 0, '', true, [null, [1]], { toString: 1 }])
    for (const type of [...Object.keys(ACTION_LABELS), 'constructor'])
      expect(typeof describeAction({ ...Object.fromEntries(fields.map((name) => [name, value])), type }, context)).toBe(
        'string',
      );
});

// The agent's wording is for a card that holds nothing else: beside a deletion the card asks as
// for deletions, beside a new task as for writing.
test.each([
  [['add_task', 'delete_task'], '✦ 识别到以下操作，确认执行？', '确认写入'],
  [['invoke_agent'], '✦ 识别到以下任务，交给 Agent 执行？', '交给 Agent'],
  [['invoke_agent', 'delete_goal'], '✦ 识别到以下删除操作，确认删除？', '确认删除'],
  [['invoke_agent', 'add_task'], '✦ 识别到以下内容，确认写入？', '确认写入'],
  [[undefined], '✦ 识别到以下内容，确认写入？', '确认写入'],
])('a card for %s asks %s', (types, title, confirm) => {
  expect(cardTexts(types.map((type) => ({ type }) as ChatAction))).toMatchObject({ title, confirm });
});
