import { el } from './elements';

/** Puts text into the clipboard; false when the system refuses. */
export async function copyText(text: string): Promise<boolean> {
  try {
    await navigator.clipboard.writeText(text);
    return true;
  } catch {
    return copySelected(text);
  }
}

/** The older way, for windows without the clipboard's permission. */
function copySelected(text: string): boolean {
  const area = el('textarea', { style: 'position: fixed; left: -9999px' });
  area.value = text;
  document.body.append(area);
  area.select();
  try {
    return document.execCommand('copy');
  } catch {
    return false;
  } finally {
    area.remove();
  }
}
