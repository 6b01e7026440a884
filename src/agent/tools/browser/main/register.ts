import type { MainContext } from '../../../../shell/start/main/context';
import { browserManager } from './browser-manager';

/** The agent's browser ends with its tasks. */
export function registerBrowser({ life }: Pick<MainContext, 'life'>): void {
  life.onEnd.push(() => browserManager.close());
}
