import { type NativeImage, nativeImage, Tray } from 'electron';
import type { Host } from '../host';
import { buildMenu } from './menu';

/** The icon of a tray that nothing refers to vanishes after a while. */
const trays = new Set<Tray>();

export const createTray: Host['createTray'] = ({ icon, tooltip, menu: items, onDoubleClick }) => {
  const drawn = nativeImage.createFromPath(icon);
  const image = drawn.isEmpty() ? greySquare() : drawn;
  if (process.platform === 'darwin') image.setTemplateImage(true);
  const tray = new Tray(image);
  trays.add(tray);
  tray.setToolTip(tooltip);
  tray.on('right-click', () => tray.popUpContextMenu(buildMenu(items())));
  if (process.platform === 'darwin') tray.on('click', () => tray.popUpContextMenu(buildMenu(items())));
  tray.on('double-click', onDoubleClick);
  return {
    destroy() {
      trays.delete(tray);
      tray.destroy();
    },
  };
};

/** Keeps the tray within reach when its icon cannot be loaded. */
function greySquare(): NativeImage {
  const SIDE = 32;
  return nativeImage.createFromBitmap(Buffer.alloc(SIDE * SIDE * 4, 0x88), { width: SIDE, height: SIDE });
}
