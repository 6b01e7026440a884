/*
 * Reads and changes the list of sticky notes that the store holds under `stickynotes`. Each change
 * builds a new list from the loaded one and hands it to `keep`, or to `discard` on the way to the
 * recycle bin. Edits and both archive switches go through `change`. Nothing here waits for the
 * write, so a caller that must know whether it succeeded wraps the call in `keeping`, as the quick
 * bar does.
 */
import { cutText } from '../../../base/data/shared/text';
import { modules } from '../../../shell/modules/page/modules';
import { discard } from '../../../shell/recycle/page/trash';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { StickyNote } from '../../../shell/store/shared/records';
import { changedNote, type NoteFields, newNote } from '../shared/notes';

const LABEL_LENGTH = 30;

/** Archived ones too. */
export function getStickyNotes(): StickyNote[] {
  return Store.load('stickynotes') ?? [];
}

export function getStickyNote(id: string): StickyNote | null {
  return getStickyNotes().find((note) => note.id === id) ?? null;
}

export function addStickyNote(
  title: string,
  content: string,
  color?: string,
  folderId?: string | null,
  id?: string,
): StickyNote {
  const notes = getStickyNotes();
  // An `id` that is given replaces the generated one; undefined or an empty one spreads nothing.
  const note = { ...newNote(notes, { title, content, color, folderId }, Date.now()), ...(id && { id }) };
  // A note without title and text is stored, but not reported.
  const hasText = note.title || note.content;
  void keep({ stickynotes: [note, ...notes] }, () => hasText && reportNote(note));
  return note;
}

function reportNote({ id, title, content }: StickyNote): void {
  modules.LifeSim?.addEvent('sticky-note', id, { title, length: content.length });
}

/** Saves a changed copy in the place of the note `id`; null when there is none. */
function change(id: string, changed: (note: StickyNote) => StickyNote): StickyNote | null {
  const old = getStickyNote(id);
  if (!old) return null;
  const note = changed(old);
  // The match is by identity, so both loads must give the same objects; with fresh copies no entry
  // would be replaced.
  void keep({ stickynotes: getStickyNotes().map((entry) => (entry === old ? note : entry)) });
  return note;
}

export function updateStickyNote(id: string, updates: Partial<NoteFields>): StickyNote | null {
  return change(id, (note) => changedNote(note, updates, Date.now()));
}

export function archiveStickyNote(id: string): void {
  // `changedNote` ignores `archived`, so the mark is set here.
  change(id, (note) => ({ ...note, archived: true, updatedAt: Date.now() }));
}

export function unarchiveStickyNote(id: string): void {
  change(id, (note) => ({ ...note, archived: false, updatedAt: Date.now() }));
}

/** Into the recycle bin. The growth that the note has earned goes with it. */
export function removeNote(id: string): void {
  const note = getStickyNote(id);
  if (!note) return;
  const label = note.title || cutText(note.content, LABEL_LENGTH);
  const rest = getStickyNotes().filter((entry) => entry !== note);
  void discard([{ type: 'stickynote', item: note, label }], { stickynotes: rest }, () =>
    modules.LifeSim?.invalidateEventsBySource('sticky-note', id),
  );
}

/** Completes notes that other writers stored without a folder or an archive mark. */
export function migrateNotes(): void {
  const notes = getStickyNotes();
  // A `folderId` of null counts as complete, so a second run writes nothing. `newNote` sets no
  // `archived`, so its notes are completed here too.
  const isComplete = ({ folderId, archived }: StickyNote): boolean => folderId !== undefined && archived !== undefined;
  if (notes.every(isComplete)) return;
  void keep({
    stickynotes: notes.map((note) => ({ ...note, folderId: note.folderId ?? null, archived: note.archived ?? false })),
  });
}
