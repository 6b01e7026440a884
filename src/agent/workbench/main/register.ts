/*
 * Ties the bridge's channels to the functions that do the work. Creating, renaming and deleting go
 * through `answer`, so their failures come back as results; the other handlers are passed on
 * directly, and what they throw rejects the call.
 */
import type { MainContext } from '../../../shell/start/main/context';
import { savePicture } from '../../../shell/windows/main/save-picture';
import { answer, createEntry, deleteEntry, listFolder, renameEntry } from './file-panel';
import { findNamedFiles, readPicture } from './named-files';

/** The files beside the Agent page, within the folders that the user has picked; files and pictures of conversations. */
export function registerFilePanel(context: MainContext): void {
  const { bridge } = context;
  bridge.handle('save-share-png', (picture) =>
    savePicture(context, picture, { title: '保存分享卡片', name: 'Lorwen分享卡片.png' }),
  );
  bridge.handle('agent-list-files', listFolder);
  bridge.handle('agent-create', (parent, name, isDirectory) =>
    answer(async () => ({ path: await createEntry(parent, name, isDirectory) })),
  );
  bridge.handle('agent-rename', (path, name) => answer(async () => ({ newPath: await renameEntry(path, name) })));
  bridge.handle('agent-delete', (path) =>
    answer(async () => {
      // Deleting yields nothing, but `answer` needs an object to spread, hence the empty one.
      await deleteEntry(path);
      return {};
    }),
  );
  bridge.handle('agent-named-files', findNamedFiles);
  bridge.handle('agent-picture', readPicture);
}
