import { bridge } from '../../../shell/bridge/page/bridge';
import { DEFAULT_PERSONA, normalizePersonaText } from '../shared/persona';

let text = '';
let latest: Promise<void> | undefined;
let readable = true;

/** Reads the persona again after the user may have changed its file. Never rejects; without `force`, one load serves all. */
export function loadPersonaFile(force = false): Promise<void> {
  if (!latest || force) latest = load();
  return latest;
}

async function load(): Promise<void> {
  try {
    const answer = await bridge?.ipc.invoke('persona-load');
    if (!answer) return;
    readable = !answer.unreadable;
    if (readable) text = normalizePersonaText(answer.content) ?? '';
  } catch (error) {
    console.warn('[persona] 人格文件读取失败:', error);
  }
}

export const getEffectivePersonaText = (): string => text || DEFAULT_PERSONA;

export function setPersonaText(raw: string): void {
  text = normalizePersonaText(raw) ?? '';
  readable = true;
}

/** false: there is a persona file that can't be read just now. Saving would replace a text that nobody has seen. */
export const isPersonaReadable = (): boolean => readable;
