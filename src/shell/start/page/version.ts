import { bridge } from '../../bridge/page/bridge';
import { publish } from '../../modules/page/modules';

/** Until the main process has told its own. */
const FALLBACK = '0.2.10';

export async function initVersion(): Promise<void> {
  publish('VERSION', FALLBACK);
  try {
    if (bridge) publish('VERSION', await bridge.getAppVersion());
  } catch (error) {
    console.warn('[app] 被吞掉的异常:', error);
  }
}
