import type { MainContext } from '../../../../shell/start/main/context';
import { browserManager } from './browser-manager';

/** The agent's browser ends with the application. */
export function registerBrowser({ life }: Pick<MainContext, 'life'>): void {
  life.onQuit.push(() => browserManager.close());
}
