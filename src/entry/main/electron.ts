import { join } from 'node:path';
import { createElectronHost } from '../../shell/host/main/electron/host';
import { startLorwen } from './lorwen';

const folder = import.meta.dirname;
const host = createElectronHost({
  resourcesDir: process.resourcesPath ?? folder,
  pagesDir: join(folder, 'pages'),
  schemes: ['wmasset'],
});
if (!(await startLorwen(host))) host.app.quit();
