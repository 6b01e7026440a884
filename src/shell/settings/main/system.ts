/*
 * Answers the pages' requests for the version, the data folder and starting at login. The login
 * item is touched only where the host can autostart, and what it throws goes through notDone into
 * the answer.
 */
import { notDone } from '../../bridge/shared/failures';
import type { MainContext } from '../../start/main/context';

/** What pages ask about the application itself. */
export function registerSystemChannels({ host, bridge, userData }: MainContext): void {
  const { loginItem, version } = host.app;
  bridge.handle('get-app-version', () => version);
  bridge.handle('get-userdata-path', () => userData);

  bridge.handle('autostart-get', () => {
    if (!host.can.autostart) return { success: true, supported: false, enabled: false };
    try {
      return { success: true, supported: true, enabled: loginItem.get() };
    } catch (error) {
      return notDone(error);
    }
  });
  bridge.handle('autostart-set', (enabled) => {
    if (!host.can.autostart) return { success: false, error: '开发模式下不能设置开机自启（打包后可用）' };
    try {
      loginItem.set(Boolean(enabled));
      // Read back after setting, so the page gets the resulting state, not its own request.
      return { success: true, enabled: loginItem.get() };
    } catch (error) {
      return notDone(error);
    }
  });
}
