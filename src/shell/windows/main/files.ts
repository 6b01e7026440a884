import { existsSync, statSync } from 'node:fs';
import { dirname, isAbsolute } from 'node:path';
import type { MainContext } from '../../start/main/context';
import { isAllowedShellPath, isOnOtherMachine, runsWhenOpened } from './shell-paths';

const REFUSED = { ok: false as const, error: '非法的文件路径' };

/** Choosing, opening and revealing files with the system. */
export function registerFileChannels({ host, bridge, life, log }: MainContext): void {
  bridge.handle('pick-file-or-folder', async (options) => {
    if (!host.focusedWindow()) return null;
    const { properties, title, filters } = options ?? {};
    const path = await host.dialog.open({ properties: properties ?? ['openFile', 'openDirectory'], title, filters });
    if (!path) return null;
    const isFolder = statSync(path).isDirectory();
    if (isFolder && !properties) life.workspacePicked.emit(path);
    return { path, isFolder };
  });

  bridge.handle('open-file', async (path) => {
    if (!isAllowedShellPath(path)) return REFUSED;
    if (runsWhenOpened(path)) {
      host.system.reveal(path);
      return { ok: true };
    }
    const error = await host.system.openPath(path);
    if (!error) return { ok: true };
    log.error('open-file 失败:', error);
    return { ok: false, error };
  });

  bridge.handle('show-item-in-folder', (path) => {
    if (typeof path !== 'string' || !isAbsolute(path) || isOnOtherMachine(path)) return REFUSED;
    // A file that is not written yet still has its folder.
    const exists = existsSync(path);
    const target = exists ? path : dirname(path);
    if (!isAllowedShellPath(target)) return REFUSED;
    if (exists) host.system.reveal(target);
    else void host.system.openPath(target);
    return { ok: true };
  });

  bridge.listen('open-external', (address) => {
    if (typeof address === 'string' && /^https?:\/\//.test(address)) host.system.openExternal(address);
  });
}
