import { join } from 'node:path';
import { createElectronHost } from '../../shell/host/main/electron/host';
import { startProcessLog } from '../../shell/log/main/process-log';
import { startLorwen } from './lorwen';

const folder = import.meta.dirname;
const host = createElectronHost({
  resourcesDir: process.resourcesPath ?? folder,
  pagesDir: join(folder, 'pages'),
  schemes: ['wmasset'],
});
if (!(await startLorwen(host, startProcessLog(host.app.path('userData'))))) host.app.quit();
