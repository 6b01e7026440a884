import { basename, join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import type { MainContext } from '../../start/main/context';
import { BackupFiles } from './backup-files';
import { Backups } from './backups';

/** All copies of the data, and what replaces the data as a whole. */
export function registerBackups({ bridge, host, life, log, now, secrets, store, userData }: MainContext): void {
  const files = new BackupFiles(join(userData, 'backups'), now);
  const backups = new Backups({ files, store, codec: secrets, log, version: host.app.version, now });
  backups.takeBack();
  backups.lookForLost();
  bridge.handle('save-backup-file', async (kind) => {
    const path = await backups.save(kind);
    return { ok: true as const, path, name: basename(path) };
  });
  bridge.handle('list-backup-files', () => backups.list());
  bridge.handle('read-backup-file', (name) => backups.check(name));
  /** Nothing is replaced without a copy, whoever asks for it. */
  const copied = async (copy?: string): Promise<string> => copy ?? basename(await backups.save('safety'));
  bridge.handle('restore-backup-file', async (name, part, copy) => backups.restore(name, part, await copied(copy)));
  bridge.handle('export-data', (withKeys) => backups.export(withKeys));
  bridge.handle('check-import', (text) => backups.checkText(text));
  bridge.handle('import-data', async (text, copy) => backups.import(text, await copied(copy)));
  bridge.handle('clear-data', async (withBackups, copy) => {
    const failed = backups.clear(await copied(copy));
    if (failed.length > 0) return failed;
    // All begin at once: a phone that pushes right now must not bring anything back.
    const clearing = life.onClear.map(async ({ name, clear }) => {
      try {
        await clear();
      } catch (error) {
        log.error('[Backup] 没能清空:', { name, error: errorMessage(error) });
        failed.push(name);
      }
    });
    await Promise.all(clearing);
    if (withBackups && failed.length === 0) await backups.deleteAll();
    return failed;
  });
  bridge.handle('tell-taken-back', () => backups.tellTakenBack());
}
