import { errorMessage } from '../../../base/data/shared/objects';
import type { MainContext } from '../../../shell/start/main/context';
import { answer, createEntry, deleteEntry, listFolder, renameEntry } from './file-panel';
import { saveSharePicture } from './share-picture';

/** The files beside the Agent page, within the folders that the user has picked, and pictures of conversations. */
export function registerFilePanel(context: MainContext): void {
  const { bridge, log } = context;
  bridge.handle('save-share-png', (picture) => saveSharePicture(context, picture));
  bridge.handle('agent-list-files', async (path) => {
    try {
      return await listFolder(path);
    } catch (error) {
      log.error('agent-list-files 失败:', errorMessage(error));
      return [];
    }
  });
  bridge.handle('agent-create', (parent, name, isDirectory) =>
    answer(async () => ({ path: await createEntry(parent, name, isDirectory) })),
  );
  bridge.handle('agent-rename', (path, name) => answer(async () => ({ newPath: await renameEntry(path, name) })));
  bridge.handle('agent-delete', (path) =>
    answer(async () => {
      await deleteEntry(path);
      return {};
    }),
  );
}
