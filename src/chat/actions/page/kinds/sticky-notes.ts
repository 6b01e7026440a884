/*
 * Plans what a model asks of sticky notes and their folders: making, editing, moving, renaming and
 * deleting. A `plan` finds the notes or folders meant, refuses what can't be done and describes
 * the rest; its `act` writes later. Some writing goes through `modules`, which may lack the
 * function, and some directly to the store with `keep`. Lists may change between the two steps, so
 * an `act` that builds on stored content or lists reads them again.
 */
import { newFolder } from '../../../../life/sticky-notes/shared/folders';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import type { StickyFolder, StickyNote } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { newText, Refusal, textOf, trimmedText, Unclear } from '../../shared/fields';
import { fewFound, meantBy, oneFound, someFound } from '../../shared/matching';
import { type ActionKind, opening, type Plan, reached, targetsOf } from './kind';
import { changed, isMade, keepReplaced, listOf, realChanges } from './lists';
import { REWRITING, rewritten } from './rewriting';

const WHAT = '这张便利贴';
const FOLDER = '这个分组';
/**
 * A word for having no folder, not a folder in the store.
 */
const NO_FOLDER = '未分类';

const folderNamed = (wanted: unknown): StickyFolder | undefined =>
  listOf('stickyFolders').find(({ name }) => name === wanted);
const notesIn = ({ id }: StickyFolder): StickyNote[] => listOf('stickynotes').filter(({ folderId }) => folderId === id);
/** Notes without a title are known by what they say. */
const titleOf = ({ title, content }: StickyNote): string => title || textOf(content);
/** With what tells it from others of the same title. */
const nameOf = ({ title, content }: StickyNote): string => opening(textOf(content), 20, `${title || '无标题'} · `).line;
const folderName = ({ name }: StickyFolder): string => name;
const quoted = (name: string): string => `「${name}」`;

/**
 * Matches against the title, or the content where there is none; `nameOf` is for telling the found
 * ones apart.
 */
const notesMeant = (action: ChatAction): StickyNote[] => meantBy(action, 'note_title', listOf('stickynotes'), titleOf);

/**
 * `field` is the action's key for the folder, which differs between renaming and deleting.
 */
function folderMeant(action: ChatAction, field: string): StickyFolder {
  return oneFound(meantBy(action, field, listOf('stickyFolders'), folderName), FOLDER, folderName);
}

/** null: out of every folder. */
function folderToMoveTo({ folder_name, folder_id }: ChatAction): StickyFolder | null {
  const name = trimmedText(folder_name);
  // A stored folder that happens to be called "未分类" is found here and wins over the meaning "no
  // folder".
  const folder = listOf('stickyFolders').find((entry) => entry.name === name || entry.id === folder_id);
  // With a name, only "未分类" means no folder. Without one, a missing id means it too, while an id
  // that matches nothing doesn't.
  const isNone = name ? name === NO_FOLDER : !folder_id;
  // A folder that was asked for but isn't there must not end as "no folder": the empty list is
  // handed to `someFound` for its refusal.
  return folder ?? (isNone ? null : someFound<StickyFolder>([], FOLDER)[0]!);
}

function newFolderName(value: unknown): string {
  const name = trimmedText(value);
  if (!name) throw new Unclear('没说分组叫什么');
  // Names are kept unique because actions find folders by them. Renaming a folder to its present
  // name is refused here as well.
  if (folderNamed(name)) throw new Refusal('已经有这个分组了');
  return name;
}

export const stickyKinds = {
  add_sticky: {
    label: '新建便利贴',
    fields: 'title、content（选填）、color（"yellow"、"pink"、"blue"、"green"、"orange"，选填）、folder_name（选填）',
    plan({ title, content, color, folder_name }) {
      const text = textOf(content);
      const name = textOf(folder_name);
      // Either one will do: a note may have only a title or only a text.
      if (!textOf(title).trim() && !text.trim()) throw new Unclear('没说要写什么');
      // An action before it on the card may still make the folder.
      const place = `放进「${name}」${folderNamed(name) ? '' : `；没有这个分组的话，放在${NO_FOLDER}`}`;
      return {
        ...opening(text, 30, textOf(title || '无标题') + (text && ' · ')),
        details: name ? [place] : [],
        act(idOf) {
          const id = idOf('sticky_');
          // A second run under the same id adds no second note.
          if (isMade('stickynotes', id)) return;
          if (!modules.addStickyNote) throw new Refusal('便利贴没有加上');
          // The folder is looked up anew, so one made since the plan is found. If there is still
          // none, the note gets no folder id.
          modules.addStickyNote(textOf(title), text, textOf(color), folderNamed(name)?.id, id);
        },
      };
    },
  },
  edit_sticky: {
    label: '编辑便利贴',
    fields: `note_title（现在的标题）、new_title（选填，新标题）。改内容：${REWRITING}。不改的不写；用户要清空，才写 "清空"`,
    plan(action): Plan {
      const note = oneFound(notesMeant(action), WHAT, nameOf);
      // Read at each call, because the content may change between plan and `act`.
      const contentNow = (): string => textOf(listOf('stickynotes').find(({ id }) => id === note.id)?.content);
      const rewriting = rewritten(contentNow(), action);
      // From here on, undefined means either not asked for or the same as before. Throws when
      // neither title nor content would change.
      const { title, content } = realChanges(note, { title: newText(action.new_title), content: rewriting?.content });
      // An action that carries the fields of `settled` takes the whole-text path of `rewritten`,
      // so words to be added aren't appended a second time.
      return {
        line:
          quoted(note.title || '无标题') +
          (title === undefined ? '' : ` 改标题为${quoted(title)}`) +
          (content === undefined ? '' : ' 改内容'),
        details: content === undefined ? [] : rewriting?.details,
        leftOut: content === undefined ? [] : rewriting?.leftOut,
        targets: targetsOf([note], nameOf),
        settled: content === undefined ? {} : { add_text: '', old_text: '', new_content: content },
        act() {
          const changes: Partial<StickyNote> = title === undefined ? {} : { title };
          if (content !== undefined) {
            // Worked out again on the present text, and it throws if the words to replace are gone
            // by now. It can't be null, since the same action gave a content in the plan.
            changes.content = rewritten(contentNow(), action)!.content;
            // Comes before the update that writes over the text. A text that lives on inside the
            // new one isn't kept: "牛奶" growing into "牛奶" and "鸡蛋" leaves nothing in the bin.
            keepReplaced('stickynote', note, changes.content, `${note.title || '便利贴'}（改动前）`);
          }
          if (!modules.updateStickyNote?.(note.id, changes)) throw new Refusal('便利贴没有改好');
        },
      };
    },
  },
  delete_sticky: {
    label: '删除便利贴',
    fields: 'note_title（现在的标题，或者至少 2 个字的关键词，最多删 5 条）',
    plan(action): Plan {
      // The number is checked already in the plan, so too many matches never become a card.
      const notes = fewFound(notesMeant(action), WHAT);
      return {
        ...reached(targetsOf(notes, nameOf), trimmedText(action.note_title), quoted),
        act() {
          // Checked before the loop, so that a missing function is reported even though the loop
          // itself returns nothing.
          if (!modules.removeNote) throw new Refusal('便利贴没有删掉');
          for (const { id } of notes) modules.removeNote(id);
        },
      };
    },
  },
  move_sticky: {
    label: '移动便利贴',
    fields: 'note_title（标题关键词）、folder_name（目标分组；写"未分类"就是移出分组）',
    follows: true,
    plan(action): Plan {
      const notes = someFound(notesMeant(action), WHAT);
      const folder = folderToMoveTo(action);
      const folderId = folder?.id ?? null;
      // A note without `folderId` counts the same as one with null. One note that is elsewhere is
      // enough to go on, and the others are then written along with it.
      if (notes.every((note) => (note.folderId ?? null) === folderId)) throw new Refusal('已经在那里了');
      const line = (name: string): string => `${quoted(name)}移动到 ${folder?.name ?? NO_FOLDER}`;
      return {
        ...reached(targetsOf(notes, titleOf), trimmedText(action.note_title), line),
        act() {
          // `changed` also stamps the notes with a new `updatedAt`, without which the sync
          // couldn't tell that the move is newer.
          void keep({ stickynotes: changed('stickynotes', notes, { folderId }) });
          // The store is written directly here, so the board has to be drawn separately.
          followUp(() => modules.renderBoard?.());
        },
      };
    },
  },
  add_sticky_folder: {
    label: '新建便利贴分组',
    fields: 'name',
    plan(action) {
      const name = newFolderName(action.name);
      return {
        line: `新建分组${quoted(name)}`,
        act(idOf) {
          const id = idOf('folder_');
          const folders = listOf('stickyFolders');
          // An id from `idOf` replaces the one made by `newFolder`; without one, the spread adds
          // nothing.
          const folder = { ...newFolder(folders, name, Date.now()), ...(id && { id }) };
          void keep({ stickyFolders: [...folders, folder] });
        },
      };
    },
  },
  rename_sticky_folder: {
    label: '重命名便利贴分组',
    fields: 'old_name、new_name',
    plan(action): Plan {
      const target = folderMeant(action, 'old_name');
      const name = newFolderName(action.new_name);
      return {
        line: `${quoted(target.name)} → ${quoted(name)}`,
        targets: targetsOf([target], folderName),
        act() {
          // Goes by id, so the rename still finds its folder if the list has changed since the
          // plan.
          const renamed = (folder: StickyFolder): StickyFolder =>
            folder.id === target.id ? { ...folder, name } : folder;
          void keep({ stickyFolders: listOf('stickyFolders').map(renamed) });
        },
      };
    },
  },
  delete_sticky_folder: {
    label: '删除便利贴分组',
    fields: 'name（分组名）。里面的便利贴会移到「未分类」，不会删掉',
    plan(action): Plan {
      const folder = folderMeant(action, 'name');
      // Only for the text on the card; the notes themselves are left to `deleteFolder`.
      const count = notesIn(folder).length;
      return {
        line: quoted(folder.name),
        details: count > 0 ? [`里面的 ${count} 张便利贴会留下，移到${NO_FOLDER}`] : [],
        targets: targetsOf([folder], folderName),
        act() {
          if (!modules.deleteFolder) throw new Refusal('分组没有删掉');
          modules.deleteFolder(folder.id);
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
