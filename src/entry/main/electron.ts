/*
 * Starts the application on Electron. The host is built from the folders and the two declared
 * constants, then goes to `startLorwen` together with a process log. A context that comes back is
 * handed to `installCodingCli`, and null quits through the host. A rejection shows an error box,
 * and the process ends with code 1 once that is closed.
 */
import { join } from 'node:path';
import { app, dialog } from 'electron';
import { installCodingCli } from '../../agent/tools/code/main/claude/register';
import { createElectronHost } from '../../shell/host/main/electron/host';
import { userDataFolder } from '../../shell/host/main/user-data';
import { startProcessLog } from '../../shell/log/main/process-log';
import { startFailureText } from '../../shell/start/main/failure';
import { expandMacPath } from '../../shell/start/main/mac-path';
import type { UpdateSettings } from '../../shell/updates/main/settings';
import { startLorwen } from './lorwen';

declare const APP_ID: string;
declare const UPDATES: UpdateSettings | null;

expandMacPath();
const folder = import.meta.dirname;
const userData = userDataFolder();
const host = createElectronHost({
  userData,
  appId: APP_ID,
  moduleDir: folder,
  pagesDir: join(folder, 'pages'),
  updates: UPDATES,
  schemes: ['wmasset'],
});
// Not awaited: the shell becomes ready only once this module has run to its end.
void startLorwen(host, startProcessLog(userData)).then(
  (started) => {
    if (started) installCodingCli(started);
    else host.app.quit();
  },
  (error) => {
    dialog.showErrorBox('Lorwen', startFailureText(userData, error));
    app.exit(1);
  },
);
