/*
 * Connects one picture store in the user data folder to the rest of the app. Bridge channels save,
 * read and clean its pictures, the `wmasset` scheme answers requests for their addresses, and
 * exports carry them as a part of their own. Failed answers of the three asset channels are logged
 * and still go back to the caller.
 */
import { join } from 'node:path';
import { recordOf } from '../../../base/data/shared/objects';
import type { InvokeChannels } from '../../../shell/bridge/shared/channels';
import type { Ok } from '../../../shell/bridge/shared/types/common';
import type { MainContext } from '../../../shell/start/main/context';
import { savePicture } from '../../../shell/windows/main/save-picture';
import { collectAssetRefs } from '../shared/graph';
import { namedPictures } from './named-pictures';
import { Pictures } from './pictures';

export function registerPictures(context: MainContext): void {
  const { host, bridge, life, log, secrets, store, userData } = context;
  const pictures = new Pictures(join(userData, 'workmode-assets'));
  const noted = <Answer extends Ok<object>>(channel: string, answer: Answer): Answer => {
    if (!answer.ok) log.warn(`[${channel}] 失败:`, answer.error);
    return answer;
  };
  bridge.handle('wm-asset-save', async (request) =>
    noted('wm-asset-save', await pictures.save(recordOf(request).dataUrl)),
  );
  bridge.handle('wm-asset-read', (request) => noted('wm-asset-read', pictures.read(recordOf(request).name)));
  bridge.handle('wm-asset-clean', async (request) => {
    // Collected anew for each request, as projects and backups may have changed since the last
    // one.
    const named = namedPictures({ store, codec: secrets, backups: join(userData, 'backups') });
    return noted('wm-asset-clean', await pictures.clean(recordOf(request).keep, named));
  });
  bridge.handle('wm-export-png', async (request) => {
    const saved = await savePicture(context, request, { title: '导出思维链画布', name: '思维链.png' });
    // The channel answers with `ok` where `savePicture` says `success`; the other fields pass
    // through.
    const { success: ok, ...rest } = saved;
    return { ok, ...rest } as ReturnType<InvokeChannels['wm-export-png']>;
  });
  life.exportParts.push({
    name: '_pictures',
    // A picture that only something in the trash refers to is packed too.
    take: () => pictures.pack(collectAssetRefs([store.readWhole('workModeProjects'), store.readWhole('trash')])),
    bring: (packed) => pictures.unpack(packed),
  });
  host.session.handleScheme('wmasset', (address) => pictures.answer(address));
}
