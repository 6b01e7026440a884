import { basename, join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import type { Refusal } from '../../bridge/shared/types';
import { emptyLogs, type Log } from '../../log/main/log';
import type { Lifecycle, MainContext } from '../../start/main/context';
import { RefusedError } from '../../store/main/data-files';
import { BackupFiles } from './backup-files';
import { Backups } from './backups';

/** All copies of the data, and what replaces the data as a whole. */
export function registerBackups({ bridge, host, life, log, now, secrets, store, userData }: MainContext): void {
  const files = new BackupFiles(join(userData, 'backups'), now);
  const backups = new Backups({ files, store, codec: secrets, log, version: host.app.version, now });
  backups.takeBack();
  backups.lookForLost();
  life.onClearBackups.push({ name: '备份', clear: () => backups.deleteAll() });
  life.onClearBackups.push({ name: '日志', clear: () => emptyLogs(userData) });
  bridge.handle('save-backup-file', async (kind) => {
    const path = await backups.save(kind);
    return { ok: true as const, path, name: basename(path) };
  });
  bridge.handle('list-backup-files', () => backups.list());
  bridge.handle('read-backup-file', (name) => backups.check(name));
  /** Nothing is replaced without a copy, whoever asks for it. */
  const replacing = async (copy: string | undefined, replace: (copy: string) => string[]): Promise<Refusal | null> => {
    try {
      const odd = replace(copy ?? basename(await backups.save('safety')));
      return odd.length > 0 ? { what: odd, reason: '内容的格式不对', othersReplaced: true } : null;
    } catch (error) {
      log.error('[Backup] 数据替换失败:', error);
      const what = error instanceof RefusedError ? [error.key] : [];
      return { what, reason: errorMessage(error), othersReplaced: false };
    }
  };
  bridge.handle('restore-backup-file', (name, part, copy) =>
    replacing(copy, (made) => backups.restore(name, part, made)),
  );
  bridge.handle('import-data', (text, copy) => replacing(copy, (made) => backups.import(text, made)));
  bridge.handle('clear-data', async (copy, withBackups) => {
    let clearing: Promise<Refusal | null> | undefined;
    const refusal = await replacing(copy, (made) => {
      backups.clear(made);
      // In the same moment: a phone that pushes right now must not bring anything back.
      clearing = clearBesideStore(life.onClear, log);
      return [];
    });
    const left = refusal ?? (await clearing!);
    if (left || !withBackups) return left;
    return clearBesideStore(life.onClearBackups, log);
  });
  bridge.handle('export-data', (withKeys) => backups.export(withKeys));
  bridge.handle('check-import', (text) => backups.checkText(text));
  bridge.handle('tell-taken-back', () => backups.tellTakenBack());
}

async function clearBesideStore(all: Lifecycle['onClear'], log: Log): Promise<Refusal | null> {
  const failures: { name: string; error: unknown }[] = [];
  const clearing = all.map(async ({ name, clear }) => {
    try {
      await clear();
    } catch (error) {
      failures.push({ name, error });
    }
  });
  await Promise.all(clearing);
  if (failures.length === 0) return null;
  log.error('[Backup] 没能清空:', failures);
  return { what: failures.map(({ name }) => name), reason: errorMessage(failures[0]!.error), othersReplaced: true };
}
