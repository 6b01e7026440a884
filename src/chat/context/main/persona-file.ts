import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { writeUserFileSync } from '../../../base/files/main/user-file';
import { readUserText } from '../../../base/files/main/user-text';
import type { ExportPart, MainContext } from '../../../shell/start/main/context';
import {
  addedSince,
  DEFAULT_PERSONA,
  isPersonaCut,
  normalizePersonaText,
  validatePersonaSave,
} from '../shared/persona';

interface LoadedPersona {
  ok: true;
  content: string;
  isDefault: boolean;
  /** There is a file, but it can't be read: whoever edits it must not save the default over it. */
  unreadable?: true;
}

const personaPath = (userData: string): string => join(userData, 'persona.md');

/** null: there is no file, or a blank one. */
function readPersona(userData: string): string | null {
  const text = readUserText(personaPath(userData));
  return text === null ? null : normalizePersonaText(text);
}

/** Lorwen's persona as the user wrote it, else the default, which is then written for the user to find. */
export function loadPersona(userData: string): LoadedPersona {
  try {
    const content = readPersona(userData);
    if (content) return { ok: true, content, isDefault: false };
  } catch {
    return { ok: true, content: DEFAULT_PERSONA, isDefault: true, unreadable: true };
  }
  savePersona(userData, DEFAULT_PERSONA);
  return { ok: true, content: DEFAULT_PERSONA, isDefault: true };
}

/** `seen`: the file as the user knows it. What it has got since then stays, below the text, and is told as `added`. */
export function savePersona(
  userData: string,
  content: unknown,
  seen?: unknown,
): { ok: true; added?: string } | { ok: false; error: string } {
  const checked = validatePersonaSave(content);
  if (!checked.ok) return checked;
  const { text } = checked;
  try {
    // Whoever edits what was shown of it would lose the rest.
    if (typeof seen === 'string' && isPersonaCut(readUserText(personaPath(userData))))
      return { ok: false, error: 'persona.md 太长，这里没有显示全，请直接改这个文件' };
    const added = typeof seen === 'string' ? addedSince(seen, readPersona(userData) ?? '', text) : '';
    writeUserFileSync(personaPath(userData), `${[text, added].filter(Boolean).join('\n\n')}\n`);
    return { ok: true, ...(added && { added }) };
  } catch (error) {
    return { ok: false, error: `保存失败：${errorMessage(error)}` };
  }
}

/** The persona that the user has written goes on speaking here; one that is brought lies beside it then. */
export const carriedPersona = (userData: string): ExportPart => {
  const own = (): string => {
    const { content } = loadPersona(userData);
    return content === normalizePersonaText(DEFAULT_PERSONA) ? '' : content;
  };
  return {
    name: '_persona',
    take: async () => ({ content: own(), left: 0 }),
    async bring(text) {
      if (typeof text !== 'string' || !text || text === own()) return;
      if (own()) return replaceFileSync(join(userData, 'persona-导入.md'), `${text}\n`);
      const saved = savePersona(userData, text);
      if (!saved.ok) throw new Error(saved.error);
    },
  };
};

export function registerPersona({ bridge, life, userData }: MainContext): void {
  life.exportParts.push(carriedPersona(userData));
  bridge.handle('persona-load', () => loadPersona(userData));
  bridge.handle('persona-save', (text, seen) => savePersona(userData, text, seen));
}
