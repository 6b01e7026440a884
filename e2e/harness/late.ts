import { setTimeout as pause } from 'node:timers/promises';
import type { BrowserSession } from '../../src/shell/host/main/chromium/pipe';
import { DELIVER } from '../../src/shell/host/shared/chromium-wire';

type Send = (command: string, params?: { expression?: string }) => Promise<unknown>;
type On = (event: string, listener: (payload: unknown) => unknown) => unknown;

/**
 * Lets all that a page and the main process tell each other come up to `most` ms late, each side's in its order, as on a busy
 * machine. What a test reads too early, or takes for done, then shows.
 */
export function delayMessages(page: BrowserSession, most: number): void {
  const { send, on } = page as { send: Send; on: On };
  let isClosing = false;
  const delay = (): number => (isClosing ? 0 : Math.random() ** 2 * most);
  const [toPage, fromPage] = [lateQueue(delay), lateQueue(delay)];
  const sendLate: Send = async (command, params) => {
    if (params?.expression?.startsWith(DELIVER)) return toPage(() => send(command, params));
    // A page's end overtakes none of its messages.
    if (command === 'Page.close') {
      isClosing = true;
      await Promise.all([toPage(() => {}), fromPage(() => {})]);
    }
    return send(command, params);
  };
  const hearLate: On = (event, listener) => on(event, (payload) => void fromPage(() => listener(payload)));
  Object.assign(page, { send: sendLate, on: hearLate });
}

function lateQueue(delay: () => number): (act: () => unknown) => Promise<unknown> {
  let last: Promise<unknown> = Promise.resolve();
  return (act) => {
    const turn = Promise.all([last, pause(delay())]);
    last = turn;
    return turn.then(act);
  };
}
