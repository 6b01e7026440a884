import { join } from 'node:path';
import { createElectronHost } from '../../shell/host/main/electron/host';
import { startProcessLog } from '../../shell/log/main/process-log';
import { expandMacPath } from '../../shell/start/main/mac-path';
import type { UpdateSettings } from '../../shell/updates/main/settings';
import { startLorwen } from './lorwen';

declare const UPDATES: UpdateSettings | null;

expandMacPath();
const folder = import.meta.dirname;
const host = createElectronHost({
  resourcesDir: process.resourcesPath ?? folder,
  pagesDir: join(folder, 'pages'),
  updates: UPDATES,
  schemes: ['wmasset'],
});
if (!(await startLorwen(host, startProcessLog(host.app.path('userData'))))) host.app.quit();
