/*
 * Pins the stage, hint and trend for sample forces.
 */
import { expect, test } from 'vitest';
import { stageOf, trendOf } from './growth-stages';

// 69.6 stays below the stage at 70, but its hint rounds first: 70 - 70 = 0.
test.each([
  [35, '蓄势待发', '距下一阶段 15 点', '↓'],
  [50, '成长萌芽', '距下一阶段 20 点', '→'],
  [69.6, '成长萌芽', '距下一阶段 0 点', '↑'],
  [150, '引领成长', '保持这个节奏，你已经走得很稳', '↑'],
])('a growth force of %d', (force, name, hint, trend) => {
  expect([stageOf(force), trendOf(force)]).toEqual([{ name, hint }, trend]);
});
