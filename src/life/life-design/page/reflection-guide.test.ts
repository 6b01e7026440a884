// @vitest-environment jsdom
import '../../../shell/store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { deferred } from '../../../../testing/deferred';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { registerFocus } from '../../focus/page/register';

// Each other member is a bare mock that returns undefined; addMessage needs an object because say
// takes id and ts from it. parseReply gives undefined too, so reading its text throws, and the
// failure path stores the answers without points.
vi.mock('./chat', () => ({
  chat: new Proxy({}, { get: (_, name) => (name === 'addMessage' ? () => ({ id: 'm', ts: 1 }) : vi.fn()) }),
  modelConfig: () => ({ apiKey: 'sk', baseUrl: 'https://a', model: 'm' }),
}));

test('a window that wasn’t closed after all leaves no second copy of the answers', async () => {
  registerFocus();
  const { handleReflectionAnswer, startDailyReflection } = await import('./reflection-guide');
  // Holds the model's reply back, so that the window event comes while the guide is finishing and
  // its listener is still there.
  const { promise, resolve: reply } = deferred<string>();
  modules.callAI = () => promise as never;
  startDailyReflection();
  for (const answer of ['早起了', '没发火', '早点睡']) handleReflectionAnswer(answer);
  window.dispatchEvent(new Event('beforeunload'));
  expect(Store.load('dailyReflections')).toHaveLength(1);
  reply('[]');
  // The class goes when the guide is idle again, which is after the second save.
  await expect.poll(() => document.body.className).toBe('');
  expect(Store.load('dailyReflections')).toMatchObject([{ qaList: [{ answer: '早起了' }, {}, {}] }]);
});
