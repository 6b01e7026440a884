import { existsSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';

const PROGRAM_FOLDERS = [process.env.LOCALAPPDATA, process.env.ProgramFiles, process.env['ProgramFiles(x86)']];

/** Programs that can show the application, in order of preference; plain names are looked up on the PATH. */
function candidates(): string[] {
  if (process.platform === 'darwin')
    return ['Google Chrome', 'Microsoft Edge', 'Chromium', 'Brave Browser'].flatMap((name) =>
      ['/', homedir()].map((folder) => join(folder, `Applications/${name}.app/Contents/MacOS/${name}`)),
    );
  if (process.platform === 'win32')
    return ['Google\\Chrome\\Application\\chrome.exe', 'Microsoft\\Edge\\Application\\msedge.exe'].flatMap((program) =>
      PROGRAM_FOLDERS.filter((folder) => folder !== undefined).map((folder) => join(folder, program)),
    );
  return ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'microsoft-edge', 'brave-browser'];
}

/** The installed browsers of the Chromium family, the preferred one first. `LORWEN_BROWSER` names another one. */
export function findBrowsers(): string[] {
  const chosen = process.env.LORWEN_BROWSER;
  if (chosen) return existsSync(chosen) ? [chosen] : [];
  const folders = (process.env.PATH ?? '').split(process.platform === 'win32' ? ';' : ':');
  return candidates().flatMap((candidate) => {
    const paths = /[/\\]/.test(candidate) ? [candidate] : folders.map((folder) => join(folder, candidate));
    return paths.find((path) => existsSync(path)) ?? [];
  });
}

export const findBrowser = (): string | null => findBrowsers()[0] ?? null;
