import type { MainContext } from '../../../../shell/start/main/context';
import type { WebAccess } from './page-requests';

/** The pages' way to the web. Tools and reader are loaded when somebody asks. */
export function registerWeb(
  { bridge, store }: MainContext,
  network?: WebAccess['network'],
  fetch?: WebAccess['fetch'],
): void {
  const access = { store, network, fetch };
  bridge.handle('web-search', async (request) => (await import('./page-requests')).searchWeb(request, access));
  bridge.handle('web-fetch', async (request) => (await import('./page-requests')).fetchWeb(request, access));
}
