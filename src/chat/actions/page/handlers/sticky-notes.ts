/*
 * Carries out the chat's actions on sticky notes and their folders, and forecasts several of them
 * for the card. A note points to its folder by folderId, and null there means that it lies in
 * none. Handlers and forecasts share the finders at the top, so both pick records by the same
 * rules from the lists as they stand at the call. Changes go out through changeRecords,
 * removeRecords or Store.save, and a request that can't be met ends in a Refusal thrown before
 * anything is written.
 */
import { msId } from '../../../../base/data/shared/ids';
import { newFolder } from '../../../../life/sticky-notes/shared/folders';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import type { StickyFolder, StickyNote } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import { fewFound, found, meantBy, namedBy } from '../../shared/matching';
import { affected, type ForecastsOf, type HandlersOf } from './handler';
import { changeRecords, listOf, removeRecords } from './lists';

const WHAT = '这张便利贴';
const FOLDER = '这个分组';
const NO_FOLDER = '未分类';

/**
 * The name must match exactly, so a differing space or letter finds nothing. Callers decide what
 * undefined means: add_sticky leaves the note without a folder, add_sticky_folder takes the name
 * as free.
 */
const folderNamed = (wanted: unknown): StickyFolder | undefined =>
  listOf('stickyFolders').find(({ name }) => name === wanted);
const notesIn = ({ id }: StickyFolder): StickyNote[] => listOf('stickynotes').filter(({ folderId }) => folderId === id);
const titleOf = ({ title }: StickyNote): string => title;

const notesNamedBy = (action: ChatAction): StickyNote[] =>
  found(namedBy(action, 'note_title', listOf('stickynotes'), titleOf), WHAT);

/**
 * Deleting selects by meantBy and fewFound, where moving and editing use namedBy and found. The
 * forecast of delete_sticky calls this too, so keep the choice of notes here and not in the
 * handler.
 */
const notesToDelete = (action: ChatAction): StickyNote[] =>
  fewFound(meantBy(action, 'note_title', listOf('stickynotes'), titleOf), WHAT);

function folderToDelete(action: ChatAction): StickyFolder {
  const folders = found(
    meantBy(action, 'name', listOf('stickyFolders'), ({ name }) => name),
    FOLDER,
  );
  // Deleting a folder also moves its notes out, so an unclear name stops here instead of taking
  // the first match.
  if (folders.length > 1) throw new Refusal('对得上的分组不止一个，一个也没删');
  return folders[0]!;
}

/** null: out of every folder. */
function folderToMoveTo({ folder_name, folder_id }: ChatAction): StickyFolder | null {
  const name = trimmedText(folder_name);
  // Name and id count equally: the first folder in list order that fits either one wins.
  const folder = listOf('stickyFolders').find((entry) => entry.name === name || entry.id === folder_id);
  // A given name decides alone, and folder_id counts only without one. With "未分类" and no folder of
  // that name, the result is null; with an unknown "工作" and no matching id, it is a Refusal, so a
  // misspelt name doesn't quietly take notes out of their folder.
  const isNone = name ? name === NO_FOLDER : !folder_id;
  if (!folder && !isNone) throw new Refusal(`没有找到${FOLDER}`);
  return folder ?? null;
}

function changesOf({ new_title, new_content }: ChatAction): Partial<StickyNote> {
  if (!isPresent(new_title) && !isPresent(new_content)) throw new Refusal('没说要改成什么');
  // Spreading false adds no key, so a field that wasn't given stays out of the changes altogether.
  // With just new_title, the result is { title } and has no content key.
  return {
    ...(isPresent(new_title) && { title: textOf(new_title) }),
    ...(isPresent(new_content) && { content: textOf(new_content) }),
  };
}

function newFolderName(value: unknown): string {
  const name = trimmedText(value);
  if (!name) throw new Refusal('没说分组叫什么');
  return name;
}

export const stickyHandlers: HandlersOf<
  | 'move_sticky'
  | 'add_sticky'
  | 'edit_sticky'
  | 'add_sticky_folder'
  | 'delete_sticky'
  | 'rename_sticky_folder'
  | 'delete_sticky_folder'
> = {
  move_sticky(action) {
    const folder = folderToMoveTo(action);
    // The folder is settled first, so a wrong folder is refused before the notes are looked up. A
    // null folder is written as folderId null.
    changeRecords('stickynotes', notesNamedBy(action), { folderId: folder?.id ?? null });
    followUp(() => modules.renderBoard?.());
  },
  add_sticky({ title, content, color, folder_name }) {
    const now = Date.now();
    const notes = listOf('stickynotes');
    // One reading of the clock serves the id and both times, so a new note has equal createdAt and
    // updatedAt. The callback tells msId which ids are already taken.
    const note: StickyNote = {
      id: msId('sticky_', now, (id) => notes.some((entry) => entry.id === id)),
      title: textOf(title),
      content: textOf(content),
      color: textOf(color || 'yellow'),
      folderId: folderNamed(folder_name)?.id ?? null,
      createdAt: now,
      updatedAt: now,
    };
    // The new note goes to the front of the list.
    void Store.save('stickynotes', [note, ...notes]);
  },
  // Several notes may bear the title, but one edit changes just the first; the forecast names the
  // same one by taking index 0.
  edit_sticky: (action) => changeRecords('stickynotes', notesNamedBy(action).slice(0, 1), changesOf(action)),
  delete_sticky: (action) => removeRecords('stickynotes', notesToDelete(action)),
  add_sticky_folder(action) {
    const name = newFolderName(action.name);
    // The name was trimmed before this comparison, so spaces around it don't make a second folder
    // of the same name.
    if (folderNamed(name)) throw new Refusal('已经有这个分组了');
    const folders = listOf('stickyFolders');
    void Store.save('stickyFolders', [...folders, newFolder(folders, name, Date.now())]);
  },
  rename_sticky_folder({ old_name, new_name }) {
    const name = newFolderName(new_name);
    const folders = listOf('stickyFolders');
    // The target has to come from the same array that is mapped below, since it is recognised
    // there by identity. Where two folders share the old name, the first alone is renamed. The
    // [0]! relies on found not returning an empty list.
    const target = found(
      folders.filter((folder) => folder.name === old_name),
      FOLDER,
    )[0]!;
    void Store.save(
      'stickyFolders',
      folders.map((folder) => (folder === target ? { ...folder, name } : folder)),
    );
  },
  delete_sticky_folder(action) {
    const folder = folderToDelete(action);
    const notes = notesIn(folder);
    removeRecords('stickyFolders', [folder]);
    // The notes outlive their folder: those that pointed to it get folderId null, as the forecast
    // announces.
    changeRecords('stickynotes', notes, { folderId: null });
  },
};

export const stickyForecasts: ForecastsOf<keyof typeof stickyHandlers> = {
  move_sticky(action) {
    const { fields, lines } = affected('note_title', notesNamedBy(action).map(titleOf));
    // folder_name comes after the spread and so wins over a field of that name in it. It is
    // undefined when the notes leave their folder.
    return { fields: { ...fields, folder_name: folderToMoveTo(action)?.name }, lines };
  },
  add_sticky({ folder_name }) {
    if (!folder_name) return {};
    const name = textOf(folder_name);
    // An action before it on the card may still make the folder.
    return { lines: [`放进「${name}」${folderNamed(name) ? '' : `；没有这个分组的话，放在${NO_FOLDER}`}`] };
  },
  edit_sticky: (action) => ({
    fields: { note_title: notesNamedBy(action)[0]!.title },
    lines: [textOf(action.new_content)],
  }),
  delete_sticky: (action) => affected('note_title', notesToDelete(action).map(titleOf)),
  delete_sticky_folder(action) {
    const folder = folderToDelete(action);
    // An empty folder gets no line at all; with 3 notes the card says that 3 will stay and move to
    // "未分类".
    const count = notesIn(folder).length;
    return {
      fields: { name: folder.name },
      lines: count > 0 ? [`里面的 ${count} 张便利贴会留下，移到${NO_FOLDER}`] : [],
    };
  },
};
