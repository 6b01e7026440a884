import { join } from 'node:path';
import { recordOf } from '../../../base/data/shared/objects';
import type { InvokeChannels } from '../../../shell/bridge/shared/channels';
import type { MainContext } from '../../../shell/start/main/context';
import { savePicture } from '../../../shell/windows/main/save-picture';
import { namedPictures } from './named-pictures';
import { Pictures } from './pictures';

export function registerPictures(context: MainContext): void {
  const { host, bridge, log, secrets, store, userData } = context;
  const pictures = new Pictures(join(userData, 'workmode-assets'));
  bridge.handle('wm-asset-save', (request) => pictures.save(recordOf(request).dataUrl));
  bridge.handle('wm-asset-read', (request) => pictures.read(recordOf(request).name));
  bridge.handle('wm-asset-clean', async (request) => {
    const named = namedPictures({ store, codec: secrets, backups: join(userData, 'backups') });
    const answer = await pictures.clean(recordOf(request).keep, named);
    if (!answer.ok) log.warn('[workmode] 资产清理失败:', answer.error);
    return answer;
  });
  bridge.handle('wm-export-png', async (request) => {
    const saved = await savePicture(context, request, { title: '导出思维链画布', name: '思维链.png' });
    const { success: ok, ...rest } = saved;
    return { ok, ...rest } as ReturnType<InvokeChannels['wm-export-png']>;
  });
  host.session.handleScheme('wmasset', (address) => pictures.answer(address));
}
