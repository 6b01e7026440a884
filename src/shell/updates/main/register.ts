/*
 * Connects the page's update requests to one Updater and starts an automatic check after the
 * window's first load. Each request passes through run, which turns what is thrown into a log line
 * and, as a rule, an update-error event, so the listeners don't reject. Without update settings
 * they still listen, but answer with a failure.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import { agentFor } from '../../settings/main/proxy';
import type { MainContext } from '../../start/main/context';
import { removeOldDownloads } from './download';
import { UpdateFailure, UpdateUnreachable } from './request';
import { Updater } from './updater';

const FIRST_CHECK_MS = 5000;

/** The update channel of an installed application. Any other says that it has none. */
export function registerUpdates(context: MainContext): void {
  const { host, bridge, life, log } = context;
  const { updates } = host.app;
  const updater = updates && new Updater(context, { ...updates, agentFor: (address) => agentFor(context, address) });

  /** `isAsked`: else whoever is offline isn't told so. */
  const run =
    (act: (updater: Updater) => void | Promise<void>, isAsked = true) =>
    async (): Promise<void> => {
      try {
        if (!updater) throw new UpdateFailure('开发模式下不支持自动更新');
        await act(updater);
      } catch (error) {
        const message = errorMessage(error);
        log.warn('[Update] 更新未完成:', message);
        // Only being unreachable is kept quiet, and only for the automatic check; a wrong
        // signature is shown even then.
        if (isAsked || !(error instanceof UpdateUnreachable)) bridge.send(life.mainWindow, 'update-error', { message });
      }
    };
  life.checkForUpdates = run((updater) => updater.check());
  bridge.listen('check-for-updates', life.checkForUpdates);
  bridge.listen(
    'download-and-install-update',
    run((updater) => updater.download()),
  );
  bridge.listen(
    'install-update',
    run((updater) => updater.install()),
  );
  bridge.listen(
    'open-mac-download-page',
    run((updater) => updater.openMacDownloadPage()),
  );
  const look = run((updater) => updater.check(false), false);
  const lookAndTidy = (): void => {
    // Needs no catch, as run has one. The tidying goes on beside it and has to catch its own
    // failures.
    void look();
    removeOldDownloads(host.app.path('temp')).catch((error) =>
      log.warn('[Update] 没能清理旧的安装包:', errorMessage(error)),
    );
  };
  if (updates) checkAfterStart(context, lookAndTidy, updates.firstCheckMs ?? FIRST_CHECK_MS);
}

/** Waits for the page, which would miss the news before it has loaded. */
function checkAfterStart({ life }: MainContext, check: () => void, delay: number): void {
  const stop = life.mainWindow?.on('finish-load', () => {
    // Only the first load counts; a later one must not start another timer.
    stop?.();
    const timer = setTimeout(check, delay);
    life.onQuit.push(() => clearTimeout(timer));
  });
}
