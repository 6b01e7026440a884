import { expect, test } from 'vitest';
import { destinationsIn } from './navigation-buttons';

test.each([
  ['今天打卡了，也记账了', ['nav-finance', 'nav-challenge']],
  ['你可以查看一下今天的任务', ['nav-task']],
  ['任务都在这里，点开查看', []],
  ['点这里查看\n任务', []],
  ['有三个已经过了期的任务', ['nav-task']],
  ['今天天气真好', []],
])('%s leads to %j', (text, ids) => {
  expect(destinationsIn(text)).toEqual(ids);
});
