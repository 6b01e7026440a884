import { newId, type Random, randomText } from '../../../base/data/shared/ids';
import type { StickyFolder, StickyNote } from '../../../shell/store/shared/records';
import { DEFAULT_COLOR, STICKY_COLORS } from './colors';

export type NoteFields = Pick<StickyNote, 'title' | 'content' | 'color' | 'folderId'>;

/** A new note, not yet in the list. The list holds the newest first. */
export function newNote(
  notes: readonly StickyNote[],
  { title, content, color = DEFAULT_COLOR, folderId }: Partial<NoteFields>,
  now: number,
  random?: Random,
): StickyNote {
  return {
    id: newId(
      () => `sticky_${now}_${randomText(6, random)}`,
      (id) => notes.some((note) => note.id === id),
    ),
    title: title ?? '',
    content: content ?? '',
    color: STICKY_COLORS.has(color) ? color : DEFAULT_COLOR,
    folderId: folderId || null,
    createdAt: now,
    updatedAt: now,
  };
}

/** Takes the fields that are given; a colour only when there is such a one. */
export function changedNote(
  note: StickyNote,
  { title = note.title, content = note.content, color = '', folderId = note.folderId }: Partial<NoteFields>,
  now: number,
): StickyNote {
  return {
    ...note,
    title,
    content,
    color: STICKY_COLORS.has(color) ? color : note.color,
    folderId: folderId || null,
    updatedAt: now,
  };
}

/** Entries of the folder list that are no folders. A note never stores one of these ids. */
export const ALL = 'all';
export const WITHOUT_FOLDER = '__none__';
export const ARCHIVED = '__archived__';

/** The notes that an entry of the folder list shows. A note can outlive its folder in the recycle bin, or come before it. */
export function notesIn(
  notes: readonly StickyNote[],
  folders: readonly Pick<StickyFolder, 'id'>[],
  entry: string,
): StickyNote[] {
  const known = new Set(folders.map(({ id }) => id));
  return notes.filter(({ archived, folderId }) => {
    if (archived || entry === ARCHIVED) return !!archived && entry === ARCHIVED;
    return entry === ALL || (folderId && known.has(folderId) ? folderId : WITHOUT_FOLDER) === entry;
  });
}
