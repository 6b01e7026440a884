// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { destinationsIn } from './navigation-buttons';

// Labels follow the order of `DESTINATIONS`, not of the text. "查看…任务" fails when its pieces are
// reversed or split by a line break.
test.each([
  ['今天打卡了，也记账了', ['查看记账本', '查看挑战']],
  ['你可以查看一下今天的任务', ['查看任务清单']],
  ['任务都在这里，点开查看', []],
  ['点这里查看\n任务', []],
  ['有三个已经过了期的任务', ['查看任务清单']],
  ['打开「记录 → 每日一省」，从那儿开始', ['查看每日一省']],
  ['今天天气真好', []],
])('%s leads to %j', (text, labels) => {
  expect(destinationsIn(text).map(({ label }) => label)).toEqual(labels);
});
