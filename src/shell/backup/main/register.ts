import { join } from 'node:path';
import type { MainContext } from '../../start/main/context';
import { BackupFiles } from './backup-files';
import { Backups } from './backups';

/** All copies of the data, and what replaces the data as a whole. */
export function registerBackups({ bridge, host, log, now, secrets, store, userData }: MainContext): void {
  const files = new BackupFiles(join(userData, 'backups'), now);
  const backups = new Backups({ files, store, codec: secrets, log, version: host.app.version, now });
  backups.lookForLost();
  bridge.handle('save-backup-file', async (kind) => ({ ok: true as const, path: await backups.save(kind) }));
  bridge.handle('list-backup-files', () => backups.list());
  bridge.handle('read-backup-file', (name) => backups.check(name));
  bridge.handle('restore-backup-file', (name, part) => backups.restore(name, part));
  bridge.handle('export-data', (withKeys) => backups.export(withKeys));
  bridge.handle('check-import', (text) => backups.checkText(text));
  bridge.handle('import-data', (text) => backups.replace(text));
  bridge.handle('clear-data', () => backups.clear());
}
