/*
 * Answers the page's calls for saving, listing, checking, restoring, importing, exporting and
 * clearing data. What replaces data goes through `replacing`: it makes sure of a safety copy, runs
 * the change, and turns the outcome into null or a `Refusal` for the page to show. A whole
 * replacement ends running work first, since tasks would otherwise go on with data that are gone.
 * An import may arrive in pieces, which `brought` holds between calls.
 */
import { basename, join } from 'node:path';
import { errorMessage, type JsonRecord, parseJson, recordOf } from '../../../base/data/shared/objects';
import { endEpoch, inPresentEpoch } from '../../../base/files/main/epoch';
import type { Refusal } from '../../bridge/shared/types';
import { emptyLogs } from '../../log/main/log';
import type { MainContext } from '../../start/main/context';
import { endTogether } from '../../start/main/quit';
import { RefusedError } from '../../store/main/data-files';
import { BackupFiles } from './backup-files';
import { Backups } from './backups';
import { clearFiles, KEYS_THAT_STAY, type Left, placeAside, removeCleared } from './clearing';

/** All copies of the data, and what replaces the data as a whole. */
export function registerBackups(context: MainContext): void {
  const { bridge, host, life, log, now, secrets, store, userData } = context;
  const files = new BackupFiles(join(userData, 'backups'), now);
  const backups = new Backups({ files, store, codec: secrets, log, version: host.app.version, now });
  // Both run before a handler is registered, so no call from the page can meet a replacement that
  // is still half done.
  backups.takeBack();
  backups.lookForLost();
  removeCleared(context).catch((error) => log.warn('[Backup] 没能删除已清空的文件:', errorMessage(error)));
  bridge.handle('save-backup-file', async (kind) => {
    const path = await backups.save(kind);
    // The page sends this bare name back as `copy`, which spares `replacing` a second backup.
    return { ok: true as const, path, name: basename(path) };
  });
  bridge.handle('list-backup-files', (isChoice) => (isChoice ? backups.offer() : backups.list()));
  bridge.handle('read-backup-file', (name) => backups.check(name));
  /** Tasks work on the data that are there when they begin, and their conversations may go with these. */
  const endWork = (): Promise<void> => endTogether([...life.onEnd, () => life.tasks.ended()], log);
  bridge.handle('end-work', async () => {
    // Read before the work ends, as it may be false afterwards. The page makes a second copy only
    // when this was true.
    const isAnyRunning = life.tasks.any;
    if (isAnyRunning) await endWork();
    return isAnyRunning;
  });
  /** Nothing is replaced without a copy, whoever asks for it. */
  const replacing = async (
    copy: string | undefined,
    replace: (copy: string) => string[] | Promise<string[]>,
  ): Promise<Refusal | null> => {
    try {
      // Only a missing `copy` leads to a new backup. If saving it throws, `replace` has not been
      // called, so the refusal can say that nothing was replaced.
      const odd = await replace(copy ?? basename(await backups.save('safety')));
      return odd.length > 0 ? { what: odd, reason: '内容的格式不对', othersReplaced: true } : null;
    } catch (error) {
      log.error('[Backup] 数据替换失败:', error);
      // Only a `RefusedError` knows its key. For other errors the list stays empty, and the page
      // speaks of the data in general.
      const what = error instanceof RefusedError ? [error.key] : [];
      return { what, reason: errorMessage(error), othersReplaced: false };
    }
  };
  bridge.handle('restore-backup-file', async (name, part, copy) => {
    // Any part but 'all' leaves the tasks running and only emits `pageLeaves`.
    if (part === 'all') await endWork();
    else life.pageLeaves.emit();
    return replacing(copy, (made) => backups.restore(name, part, made));
  });
  let brought: string[] = [];
  bridge.handle('bring-import', (piece, isFirst) => {
    // The first piece drops what an earlier import left behind: 'ab' as first and then 'cd' give
    // 'abcd' when joined. Order matters, as pieces carry no number.
    brought = isFirst ? [piece] : [...brought, piece];
  });
  bridge.handle('import-data', async (given, copy) => {
    // Joined before `brought` is emptied. 'check-import' reads the same pieces without emptying
    // them, so a check can come before the import.
    const text = given ?? brought.join('');
    brought = [];
    await endWork();
    return replacing(copy, async (made) => {
      // Parsed inside the callback, so that an error thrown here reaches the page as a refusal.
      const data = recordOf(parseJson(text));
      for (const { name, bring } of life.exportParts) await bring(data[name]);
      return backups.import(text, made);
    });
  });
  bridge.handle('clear-data', (copy, withBackups = false) => {
    // Started before the epoch ends but awaited only inside the new one.
    const ended = endWork();
    endEpoch();
    return inPresentEpoch(async () => {
      await ended;
      let left: Left | undefined;
      let forgotten: Promise<void> | undefined;
      const refusal = await replacing(copy, (made) => {
        // Comes first because it can throw: without a place to move files to, nothing has been
        // cleared yet. No await stands between here and the return, so no other handler runs in
        // between.
        const aside = placeAside(context);
        backups.clear(made, KEYS_THAT_STAY, withBackups);
        // In the same moment: a phone that pushes right now must not bring anything back.
        left = clearFiles(context, aside, withBackups);
        forgotten = endTogether(life.onCleared, log);
        return [];
      });
      if (refusal || !left) return refusal;
      await forgotten;
      for (const [name, clear] of [
        ['旧文件', () => removeCleared(context)],
        ['日志', () => emptyLogs(userData)],
        ['浏览器记录', () => host.session.clearStorage()],
      ] as const) {
        // Each step has its own try, so one failure doesn't keep the rest from running. `reason`
        // holds only the latest error, while `names` gathers them all.
        try {
          await clear();
        } catch (error) {
          left.names.push(name);
          left.reason = errorMessage(error);
        }
      }
      // The main window's page starts anew by itself, once it has told the user.
      for (const window of host.windows()) if (window !== life.mainWindow) window.reload();
      return left.names.length > 0 ? { what: left.names, reason: left.reason, othersReplaced: true } : null;
    });
  });
  bridge.handle('export-data', async (withKeys) => {
    const parts: JsonRecord = {};
    let left = 0;
    for (const { name, take } of life.exportParts) {
      const part = await take(withKeys);
      parts[name] = part.content;
      // Sums what the parts report as left out: 2 from one and 1 from another give 3.
      left += part.left;
    }
    return { text: backups.export(withKeys, parts), left };
  });
  bridge.handle('check-import', (text) => backups.checkText(text ?? brought.join('')));
  bridge.handle('tell-taken-back', () => backups.tellTakenBack());
}
