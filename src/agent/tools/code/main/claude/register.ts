/*
 * Connects the CLI's installer to the app. One function answers status requests over the bridge;
 * the other runs the installer shortly after the start and again whenever an update leaves the
 * switch on. Each builds its installer from the context it is given.
 */
import type { MainContext } from '../../../../../shell/start/main/context';
import { detectClaudeCliAvailable } from './find-claude';
import { ClaudeInstaller } from './install-claude';

const AFTER_START_MS = 3000;

const SWITCH = 'agentForceClaudeCode';

const installerOf = ({ userData, now, bridge, store }: MainContext): ClaudeInstaller =>
  new ClaudeInstaller({
    userData,
    now: () => now().getTime(),
    detect: () => detectClaudeCliAvailable(true),
    // Read from the store at each call, so a change of the switch counts without a new installer.
    isWanted: () => store.read(SWITCH) === true,
    send: (progress) => bridge.broadcast('cc-install-progress', progress),
  });

export function registerCodingCli(context: MainContext): void {
  context.bridge.handle('cc-get-status', () => installerOf(context).status());
}

/** Not among the steps of the start, which tests and measurements run, too: this one installs a program. */
export function installCodingCli(context: MainContext): void {
  const { life, log, store } = context;
  const installer = installerOf(context);
  const ensure = (): void =>
    void installer.ensure().catch((error) => log.warn('[CC] 准备超级工具失败:', String(error)));
  const timer = setTimeout(ensure, AFTER_START_MS);
  // Quitting within the delay cancels the pending installation.
  life.onQuit.push(() => clearTimeout(timer));
  store.updates.add(({ values }) => {
    // Updates of other keys don't trigger it, nor does turning the switch off.
    if (values.some(({ key }) => key === SWITCH) && store.read(SWITCH) === true) ensure();
  });
}
