import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { removeFileSync, replaceFileSync } from '../../../base/files/main/atomic';
import type { MainContext } from '../../../shell/start/main/context';
import { DEFAULT_PERSONA, normalizePersonaText, validatePersonaSave } from '../shared/persona';

interface LoadedPersona {
  ok: true;
  content: string;
  isDefault: boolean;
  /** There is a file, but it can't be read: whoever edits it must not save the default over it. */
  unreadable?: true;
}

const personaPath = (userData: string): string => join(userData, 'persona.md');

/** Lorwen's persona as the user wrote it, else the default, which is then written for the user to find. */
export function loadPersona(userData: string): LoadedPersona {
  const path = personaPath(userData);
  try {
    const content = existsSync(path) ? normalizePersonaText(readFileSync(path, 'utf8')) : null;
    if (content) return { ok: true, content, isDefault: false };
  } catch {
    return { ok: true, content: DEFAULT_PERSONA, isDefault: true, unreadable: true };
  }
  savePersona(userData, DEFAULT_PERSONA);
  return { ok: true, content: DEFAULT_PERSONA, isDefault: true };
}

export function savePersona(userData: string, content: unknown): { ok: true } | { ok: false; error: string } {
  const checked = validatePersonaSave(content);
  if (!checked.ok) return checked;
  try {
    replaceFileSync(personaPath(userData), `${checked.text}\n`);
    return { ok: true };
  } catch (error) {
    return { ok: false, error: `保存失败：${errorMessage(error)}` };
  }
}

export function registerPersona({ bridge, life, userData }: MainContext): void {
  bridge.handle('persona-load', () => loadPersona(userData));
  bridge.handle('persona-save', (text) => savePersona(userData, text));
  life.onClear.push({ name: '人格模板', clear: () => removeFileSync(personaPath(userData)) });
}
