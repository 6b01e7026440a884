import { bridge } from '../../bridge/page/bridge';
import { publish } from '../../modules/page/modules';

/** That of the build, until the main process has told its own. */
declare const VERSION: string;

export async function initVersion(): Promise<void> {
  publish('VERSION', VERSION);
  try {
    if (bridge) publish('VERSION', await bridge.getAppVersion());
  } catch (error) {
    console.warn('[app] 被吞掉的异常:', error);
  }
}
