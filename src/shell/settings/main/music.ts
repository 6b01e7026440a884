import { existsSync, mkdirSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { isMacCompanion } from '../../../base/files/main/paths';
import type { MainContext } from '../../start/main/context';

function musicFolder(userData: string): string {
  const folder = join(userData, 'bgm');
  mkdirSync(folder, { recursive: true });
  return folder;
}

/** The user's music folder and its tracks, for the player. */
export function registerMusic({ host, bridge, userData }: MainContext): void {
  bridge.handle('bgm-list-tracks', () =>
    readdirSync(musicFolder(userData))
      .filter((name) => name.toLowerCase().endsWith('.mp3') && !isMacCompanion(name))
      .sort(),
  );
  bridge.handle('open-bgm-folder', () => {
    void host.system.openPath(musicFolder(userData));
    return true as const;
  });
  const address = host.session.playFrom(join(userData, 'bgm'));
  bridge.handle('bgm-address', () => address);
}

/** Lays the built-in tracks into the music folder. What the user has under the same name stays. */
export function seedBuiltinBgm({ host, userData, log }: MainContext): void {
  const builtIn = join(host.app.resourcesDir, 'builtin-bgm');
  if (!existsSync(builtIn)) return;
  const folder = musicFolder(userData);
  const missing = readdirSync(builtIn).filter((name) => name.endsWith('.mp3') && !existsSync(join(folder, name)));
  // Whole or not at all: half a song would count as the user's own.
  for (const name of missing) replaceFileSync(join(folder, name), readFileSync(join(builtIn, name)));
  if (missing.length > 0) log.info(`[BGM] 已内置 ${missing.length} 首曲目到:`, folder);
}
