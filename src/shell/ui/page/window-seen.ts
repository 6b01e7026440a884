import { bridge } from '../../bridge/page/bridge';

/**
 * Has the document know whether somebody can see its window. That of the installed application takes itself for visible at
 * all times: it isn't throttled while it is hidden, so that music and reminders go on.
 */
export function followWindow(): void {
  bridge?.ipc.on('window-seen', (isSeen) => {
    if (document.hidden === !isSeen) return;
    const state = { hidden: !isSeen, visibilityState: isSeen ? 'visible' : 'hidden' };
    for (const [name, value] of Object.entries(state))
      Object.defineProperty(document, name, { configurable: true, value });
    document.dispatchEvent(new Event('visibilitychange'));
  });
}
