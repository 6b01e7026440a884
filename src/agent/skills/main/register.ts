/*
 * Connects the user's skill library to the channels through which pages list, open, install,
 * delete and edit skills. One library object, made at registration, serves the changes, while the
 * listings read the folders anew through functions that take the user data path. The installer is
 * loaded only with the first installation.
 */
import { mkdirSync } from 'node:fs';
import { resolve } from 'node:path';
import { attempt } from '../../../base/data/shared/attempt';
import { errorMessage } from '../../../base/data/shared/objects';
import { notDone } from '../../../shell/bridge/shared/failures';
import { proxiedFetch } from '../../../shell/settings/main/proxy';
import type { MainContext } from '../../../shell/start/main/context';
import { broughtDir, broughtSkills, carriedSkills } from './carried';
import type { SkillInstaller } from './install/installer';
import { listSkills, setBuiltinSkillsDir } from './skill-folders';
import { SkillLibrary } from './skill-library';

/** The user's skill library, as the pages list and change it. */
export function registerSkills(context: MainContext): void {
  const { bridge, host, life, userData, store, now, log } = context;
  setBuiltinSkillsDir(host.app.resourcesDir);
  const library = new SkillLibrary(userData);
  // Stands before the channels are registered: recovery deletes the whole folder for moved-away
  // skills, and so would also delete a copy that a running installation is making there.
  attempt('[agent-install-skill] 收尾', () => library.recover());

  // Holds the promise, not the installer, so that two requests during the first load share one
  // installer.
  let installer: Promise<SkillInstaller> | undefined;
  const makeInstaller = async (): Promise<SkillInstaller> => {
    const { SkillInstaller } = await import('./install/installer');
    const { loadUtilityModelConfig } = await import('../../../chat/models/main/utility-model');
    const utilityModel = () => loadUtilityModelConfig(store);
    const brought = broughtDir(userData);
    return new SkillInstaller({
      brought,
      library,
      now: () => now().getTime(),
      fetch: proxiedFetch(context),
      utilityModel,
    });
  };

  // The `await` inside the `try` turns rejections, too, into a returned failure. `{ newName: 'x'
  // }` becomes `{ success: true, newName: 'x' }`.
  const answer = async <T extends object>(channel: string, act: () => T | Promise<T>) => {
    try {
      return { success: true as const, ...(await act()) };
    } catch (error) {
      log.warn(`[${channel}] 失败:`, errorMessage(error));
      return notDone(error);
    }
  };
  life.exportParts.push({ name: '_skills', ...carriedSkills(userData) });
  bridge.handle('agent-brought-skills', () => broughtSkills(userData));
  bridge.handle('agent-list-skills', (workDir) => listSkills(workDir, userData));
  bridge.handle('agent-open-skills-folder', (which) =>
    answer('agent-open-skills-folder', async () => {
      const folders = { global: library.dir, workspace: resolve('.claude/skills') };
      if (which !== 'global' && which !== 'workspace') throw new Error('无效的类型');
      mkdirSync(folders[which], { recursive: true });
      // A non-empty result is the reason why opening failed; it is thrown so that `answer` reports
      // it.
      const reason = await host.system.openPath(folders[which]);
      if (reason) throw new Error(reason);
      return {};
    }),
  );
  bridge.handle('agent-install-skill', async (request) => {
    installer ??= makeInstaller();
    return (await installer).install(request);
  });
  bridge.handle('agent-delete-skill', (name) =>
    answer('agent-delete-skill', () => {
      // The deletion happens while the arguments of this log call are evaluated: without the line,
      // nothing is deleted.
      log.info('[agent-delete-skill] 已删除:', library.delete(name));
      return {};
    }),
  );
  bridge.handle('agent-edit-skill', (edit) => answer('agent-edit-skill', () => ({ newName: library.edit(edit) })));
}
