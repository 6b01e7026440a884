import { join } from 'node:path';
import { recordOf } from '../../../base/data/shared/objects';
import type { MainContext } from '../../../shell/start/main/context';
import { Pictures } from './pictures';

export function registerPictures({ host, bridge, userData }: MainContext): void {
  const pictures = new Pictures(join(userData, 'workmode-assets'));
  bridge.handle('wm-asset-save', (request) => pictures.save(recordOf(request).dataUrl));
  host.session.handleScheme('wmasset', (address) => pictures.answer(address));
}
