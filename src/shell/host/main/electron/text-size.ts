import type { Input, WebContents } from 'electron';

/** Each step is a fifth larger or smaller: from some 60 to 250 %. */
const [SMALLEST, LARGEST] = [-3, 5];

/** The size that a key press asks for, as browsers have it: Ctrl or Cmd with +, − and 0. Else undefined. */
export function sizeAfter({ type, key, control, meta, alt }: Input, size: number): number | undefined {
  if (type !== 'keyDown' || control === meta || alt) return;
  if (key === '0') return 0;
  // "+" shares its key with "=", and nobody should need Shift for it.
  const step = ['+', '='].includes(key) ? 1 : ['-', '_'].includes(key) ? -1 : 0;
  return step ? Math.min(Math.max(size + step, SMALLEST), LARGEST) : undefined;
}

/** The shell itself has these keys only in a menu that isn't there. */
export function sizeTextByKeys(page: WebContents): void {
  let chosen: number | undefined;
  page.on('before-input-event', (event, input) => {
    const size = sizeAfter(input, page.getZoomLevel());
    if (size === undefined) return;
    event.preventDefault();
    chosen = size;
    page.setZoomLevel(size);
  });
  // A size may count for one address alone, and each part of the application has its own.
  page.on('did-navigate-in-page', () => {
    if (chosen !== undefined) page.setZoomLevel(chosen);
  });
}
