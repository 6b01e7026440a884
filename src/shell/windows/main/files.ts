import { existsSync, realpathSync, statSync } from 'node:fs';
import { dirname, isAbsolute, resolve } from 'node:path';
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
    // What was judged is what opens: behind a link, the system would read a ".." otherwise.
    const real = realpathSync(path);
    if (runsWhenOpened(real)) {
      host.system.reveal(real);
      return { ok: true };
    }
    const error = await host.system.openPath(real);
    if (!error) return { ok: true };
    log.error('open-file 失败:', error);
    return { ok: false, error };
  });

  bridge.handle('show-item-in-folder', (path) => {
    if (typeof path !== 'string' || !isAbsolute(path) || isOnOtherMachine(path)) return REFUSED;
    // A file that is not written yet still has its folder.
    const plain = resolve(path);
    const exists = existsSync(plain);
    const target = exists ? plain : dirname(plain);
    if (!isAllowedShellPath(target)) return REFUSED;
    // On macOS some folders are programs, which opening would start.
    if (exists || runsWhenOpened(target)) host.system.reveal(target);
    else void host.system.openPath(target);
    return { ok: true };
  });

  bridge.listen('open-external', (address) => {
    if (typeof address === 'string' && /^https?:\/\//.test(address)) host.system.openExternal(address);
  });

  host.session.onDownload((download) => bridge.broadcast('download-ended', download));
}
