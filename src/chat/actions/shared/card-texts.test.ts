/*
 * Checks title and button for mixes of deleting, delegating and writing actions; an action without
 * a type is none of these and gets the default texts.
 */
import { expect, test } from 'vitest';
import type { ChatAction } from './actions';
import { cardTexts } from './card-texts';

test.each([
  [['add_task', 'delete_task'], '✦ 识别到以下操作，确认执行？', '确认写入'],
  [['invoke_agent'], '✦ 识别到以下任务，交给 Agent 执行？', '交给 Agent'],
  [['invoke_agent', 'delete_goal'], '✦ 识别到以下删除操作，确认删除？', '确认删除'],
  [['invoke_agent', 'add_task'], '✦ 识别到以下内容，确认写入？', '确认写入'],
  [[undefined], '✦ 识别到以下内容，确认写入？', '确认写入'],
])('a card for %s asks %s', (types, title, confirm) => {
  expect(cardTexts(types.map((type) => ({ type }) as ChatAction))).toMatchObject({ title, confirm });
});
