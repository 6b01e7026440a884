// @vitest-environment jsdom
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Store } from '../../store/page/store';
import { Motion } from './motion/motion';
import { showNotice } from './notices';

const shown = vi.fn();
/**
 * No real toast is made; the calls are recorded, and the caller gets an empty function to take it
 * away with.
 */
const toast = vi.spyOn(Motion, 'toast').mockReturnValue(() => {});

/**
 * Puts a fake in place of the browser's `Notification`. `asked` is the answer to a request; left
 * out, it is the same as the permission already there.
 */
function offer(permission: string, asked = permission): void {
  class FakeNotice {
    static permission = permission;
    static requestPermission = async () => asked;
    constructor(title: string, { body, tag }: NotificationOptions) {
      // This title plays a system that refuses the notice. It throws before `shown` is called, so
      // it isn't counted there.
      if (title === '坏的') throw new Error('no');
      shown({ title, body, tag });
    }
  }
  vi.stubGlobal('Notification', FakeNotice);
}
beforeEach(() => offer('granted'));
// The spies live for the whole module, so their calls are forgotten after each test.
afterEach(() => {
  vi.unstubAllGlobals();
  vi.clearAllMocks();
});

test.each<[string, string | undefined, boolean, string, boolean]>([
  ['in front, by default', undefined, true, 'granted', false],
  ['behind, by default', undefined, false, 'granted', true],
  ['an unknown policy is the default', 'sometimes', false, 'granted', true],
  ['always', 'always', true, 'granted', true],
  ['never', 'never', false, 'granted', false],
  ['denied', 'always', false, 'denied', false],
])('a notice, %s', async (_when, policy, hasFocus, permission, isSystem) => {
  // The cast lets through what the type forbids, such as the unknown "sometimes".
  void Store.save('notificationPolicy', policy as never);
  vi.spyOn(document, 'hasFocus').mockReturnValue(hasFocus);
  offer(permission);
  await showNotice('', '喝水');
  // An empty title becomes the app's name. A toast has one text, so there title and body are
  // joined.
  expect(shown.mock.calls).toEqual(isSystem ? [[{ title: 'Lorwen', body: '喝水', tag: 'Lorwen' }]] : []);
  expect(toast.mock.calls.map(([, text]) => text)).toEqual(isSystem ? [] : ['Lorwen：喝水']);
});

test('permission is asked for once, and what can’t be shown is a toast', async () => {
  void Store.save('notificationPolicy', 'always');
  // Undecided at first, and granted on request. The fake's `permission` stays "default" even then,
  // so the answer is known from the request alone.
  offer('default', 'granted');
  await showNotice('开会');
  await showNotice('坏的');
  expect(shown).toHaveBeenCalledTimes(1);
  expect(toast.mock.calls.map(([, text]) => text)).toEqual(['坏的']);
});

test('toasts wait until somebody can see the window, and don’t push each other out then', async () => {
  void Store.save('notificationPolicy', 'never');
  const hidden = vi.spyOn(document, 'hidden', 'get').mockReturnValue(true);
  vi.useFakeTimers();
  // One more than the three toasts that fit at a time. They aren't awaited, as the window is
  // hidden and the clock is about to be faked along.
  for (const title of ['喝水', '吃药', '开会', '收衣服']) void showNotice(title);
  // The async variant also lets promises go on between the timers.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(toast).not.toHaveBeenCalled();
  hidden.mockReturnValue(false);
  // Changing the getter tells nobody; the event has to be sent by hand.
  document.dispatchEvent(new Event('visibilitychange'));
  await vi.advanceTimersByTimeAsync(4000);
  // Three have come after 4 s, and the fourth follows within the next second instead of taking the
  // place of an earlier one.
  expect(toast).toHaveBeenCalledTimes(3);
  await vi.advanceTimersByTimeAsync(1000);
  expect(toast).toHaveBeenCalledTimes(4);
  vi.useRealTimers();
});

test('what rings stays until it is answered, as a notice and as a toast', async () => {
  const stays = vi.fn();
  // A fake of its own, because the one above doesn't record `requireInteraction`.
  class Notice {
    static permission = 'granted';
    constructor(_title: string, { requireInteraction }: NotificationOptions) {
      stays(requireInteraction);
    }
  }
  vi.stubGlobal('Notification', Notice);
  for (const policy of ['always', 'never'] as const) {
    void Store.save('notificationPolicy', policy);
    await showNotice('吃药', '', undefined, true);
  }
  // One entry for two rounds: under "never" no system notice is made.
  expect(stays.mock.calls).toEqual([[true]]);
  // As text, the label of the toast's button is found wherever it stands among the arguments.
  expect(JSON.stringify(toast.mock.calls)).toContain('知道了');
});
