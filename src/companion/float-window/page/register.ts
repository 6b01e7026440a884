import { bridge } from '../../../shell/bridge/page/bridge';
import { Router } from '../../../shell/ui/page/router';

/** The main window goes where the companion on the desktop points. */
export function registerFloatLinks(): void {
  bridge?.ipc.on('float-navigate', (route) => {
    if (route) Router.navigateTo(route);
  });
}
