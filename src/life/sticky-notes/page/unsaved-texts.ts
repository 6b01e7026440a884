import { changesSince } from '../../../base/data/shared/objects';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { UnsavedNotes } from '../../../shell/store/shared/records';
import { Autosave } from '../../../shell/ui/page/autosave';

const NOTHING: UnsavedNotes = { title: '', content: '', idea: '' };

/** What was typed and is no note yet, also before the last restart. */
export const unsavedNotes = (): UnsavedNotes => ({ ...NOTHING, ...Store.load('unsavedNotes') });

/** Where a note is added at the same time, both are written or neither is. */
export function keepUnsaved(changes: Partial<UnsavedNotes>): void {
  const before = unsavedNotes();
  const texts = { ...before, ...changes };
  if (Object.keys(changesSince(before, texts)).length > 0) void keep({ unsavedNotes: texts });
}

/** Keeps what `read` gives while the user types into the fields. */
export function watchUnsaved(fields: readonly HTMLElement[], read: () => Partial<UnsavedNotes>): Autosave {
  const autosave = new Autosave(() => keepUnsaved(read()));
  for (const field of fields) field.addEventListener('input', () => autosave.soon());
  return autosave;
}
