// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { el } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { renderAttributes } from './growth-views';

test('what is just being saved earns nothing by being drawn', () => {
  const goal = { id: 'goal_1', title: '读书', total: 5, completed: 0, unit: '本', category: '阅读' };
  void Store.save('studyGoals', [goal] as never);
  // `init` reads study goals as earlier records. Drawing must stay a mere read, or a goal still
  // being saved could be booked as growth.
  renderAttributes(el('div'));
  expect(Store.load('lifeSimEvents', [])).toEqual([]);
});
