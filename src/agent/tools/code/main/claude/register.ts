import type { MainContext } from '../../../../../shell/start/main/context';
import { detectClaudeCliAvailable } from './find-claude';
import { ClaudeInstaller } from './install-claude';

const AFTER_START_MS = 3000;

const installerOf = ({ userData, now, bridge }: MainContext): ClaudeInstaller =>
  new ClaudeInstaller({
    ...{ userData, now: () => now().getTime(), detect: () => detectClaudeCliAvailable(true) },
    send: (progress) => bridge.broadcast('cc-install-progress', progress),
  });

export function registerCodingCli(context: MainContext): void {
  context.bridge.handle('cc-get-status', () => installerOf(context).status());
}

/** Not among the steps of the start, which tests and measurements run, too: this one installs a program. */
export function installCodingCli(context: MainContext): void {
  const timer = setTimeout(() => {
    installerOf(context)
      .ensure()
      .catch((error) => context.log.warn('[CC] 准备超级工具失败:', String(error)));
  }, AFTER_START_MS);
  context.life.onQuit.push(() => clearTimeout(timer));
}
