/*
 * Runs the application in a browser that is already installed. A browser has to be found before
 * the options can be built, and `startOnChromium` takes those options. Its answer decides the end:
 * a context goes on to `installCodingCli`, null ends the process with code 0, and a rejection ends
 * it with code 1 through `endWith`.
 */
import { join } from 'node:path';
import { findBrowser } from '../../shell/host/main/chromium/browser';
import { showFailure } from '../../shell/host/main/chromium/failure';
import type { ChromiumHostOptions } from '../../shell/host/main/chromium/host';
import { userDataFolder } from '../../shell/host/main/user-data';
import { startFailureText, windowFailureText } from '../../shell/start/main/failure';
import { expandMacPath } from '../../shell/start/main/mac-path';
import { startOnChromium } from './on-chromium';

declare const VERSION: string;

/**
 * Writes to the console alone: `showFailure` needs the options, and those need the browser that is
 * lacking here.
 */
function giveUp(reason: string): never {
  console.error(reason);
  process.exit(1);
}

expandMacPath();
const browser =
  findBrowser() ??
  giveUp('没有找到浏览器：请安装 Chrome、Edge 或 Chromium，或用环境变量 LORWEN_BROWSER 指明它的路径。');

const folder = import.meta.dirname;
const userData = userDataFolder();
const options: ChromiumHostOptions = {
  version: VERSION,
  userData,
  resourcesDir: folder,
  pagesDir: join(folder, 'pages'),
  program: browser,
  headless: process.env.LORWEN_HEADLESS === '1',
  onExit: (failure) => (failure ? endWith(windowFailureText(failure)) : process.exit()),
};

/** Whoever started with a double click sees no terminal. */
async function endWith(reason: string): Promise<never> {
  console.error(reason);
  // A message that can't be shown is passed over, so that the exit with code 1 is still reached.
  await showFailure(options, reason).catch(() => {});
  process.exit(1);
}

const started = await startOnChromium(options).catch((error) => endWith(startFailureText(userData, error)));
if (!started) {
  console.log('Lorwen已经在运行，窗口已调到前面。');
  process.exit(0);
}
const { installCodingCli } = await import('../../agent/tools/code/main/claude/register');
installCodingCli(started);
