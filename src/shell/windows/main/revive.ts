import type { HostWindow } from '../../host/main/host';

/** A page whose process ends at once each time must not keep the computer busy. */
const PAUSE_MS = 1000;

/** A window whose page's process has ended is empty: its page loads anew. */
export function reviveWhenGone(window: HostWindow): void {
  window.on('gone', () => {
    const revive = (): void => {
      if (!window.isDestroyed()) window.reload();
    };
    setTimeout(revive, PAUSE_MS).unref();
  });
}
