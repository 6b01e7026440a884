import { newFolder } from '../../../../life/sticky-notes/shared/folders';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import type { StickyFolder, StickyNote } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { isPresent, Refusal, textOf, trimmedText } from '../../shared/fields';
import { fewFound, found, meantBy, namedBy } from '../../shared/matching';
import { type ActionKind, opening, reached } from './kind';
import { changed, listOf, without } from './lists';

const WHAT = '这张便利贴';
const FOLDER = '这个分组';
const NO_FOLDER = '未分类';

const folderNamed = (wanted: unknown): StickyFolder | undefined =>
  listOf('stickyFolders').find(({ name }) => name === wanted);
const notesIn = ({ id }: StickyFolder): StickyNote[] => listOf('stickynotes').filter(({ folderId }) => folderId === id);
const titleOf = ({ title }: StickyNote): string => title;
const quoted = (name: string): string => `「${name}」`;

const notesNamedBy = (action: ChatAction): StickyNote[] =>
  found(namedBy(action, 'note_title', listOf('stickynotes'), titleOf), WHAT);

function folderToDelete(action: ChatAction): StickyFolder {
  const folders = found(
    meantBy(action, 'name', listOf('stickyFolders'), ({ name }) => name),
    FOLDER,
  );
  if (folders.length > 1) throw new Refusal('对得上的分组不止一个');
  return folders[0]!;
}

/** null: out of every folder. */
function folderToMoveTo({ folder_name, folder_id }: ChatAction): StickyFolder | null {
  const name = trimmedText(folder_name);
  const folder = listOf('stickyFolders').find((entry) => entry.name === name || entry.id === folder_id);
  const isNone = name ? name === NO_FOLDER : !folder_id;
  return folder ?? (isNone ? null : found<StickyFolder>([], FOLDER)[0]!);
}

function newFolderName(value: unknown): string {
  const name = trimmedText(value);
  if (!name) throw new Refusal('没说分组叫什么');
  return name;
}

export const stickyKinds = {
  add_sticky: {
    label: '新建便利贴',
    fields: 'title、content（选填）、color（"yellow"、"pink"、"blue"、"green"、"orange"，选填）、folder_name（选填）',
    plan({ title, content, color, folder_name }) {
      const text = textOf(content);
      const name = textOf(folder_name);
      // An action before it on the card may still make the folder.
      const place = `放进「${name}」${folderNamed(name) ? '' : `；没有这个分组的话，放在${NO_FOLDER}`}`;
      return {
        ...opening(text, 30, textOf(title || '无标题') + (text && ' · ')),
        details: name ? [place] : [],
        act() {
          if (!modules.addStickyNote) throw new Refusal('便利贴没有加上');
          modules.addStickyNote(textOf(title), text, textOf(color), folderNamed(name)?.id);
        },
      };
    },
  },
  edit_sticky: {
    label: '编辑便利贴',
    fields: 'note_title（标题关键词）、new_title（选填）、new_content（选填）',
    plan(action) {
      const note = notesNamedBy(action)[0]!;
      const title = isPresent(action.new_title) ? textOf(action.new_title) : undefined;
      const content = isPresent(action.new_content) ? textOf(action.new_content) : undefined;
      if (title === undefined && content === undefined) throw new Refusal('没说要改成什么');
      const changes = { ...(title !== undefined && { title }), ...(content !== undefined && { content }) };
      return {
        line: quoted(note.title) + (title ? ` 改标题为${quoted(title)}` : '') + (content ? ' 改内容' : ''),
        details: content ? [content] : [],
        act: () => void keep({ stickynotes: changed('stickynotes', [note], changes) }),
      };
    },
  },
  delete_sticky: {
    label: '删除便利贴',
    fields: 'id（优先）或 note_title（至少 2 个字的关键词，最多删 5 条）',
    plan(action) {
      const notes = fewFound(meantBy(action, 'note_title', listOf('stickynotes'), titleOf), WHAT);
      return {
        ...reached(notes.map(titleOf), trimmedText(action.note_title), quoted),
        act: () => void keep({ stickynotes: without('stickynotes', notes) }),
      };
    },
  },
  move_sticky: {
    label: '移动便利贴',
    fields: 'note_title（标题关键词）、folder_name（目标分组；写"未分类"就是移出分组）',
    plan(action) {
      const notes = notesNamedBy(action);
      const folder = folderToMoveTo(action);
      const line = (name: string): string => `${quoted(name)}移动到 ${folder?.name ?? NO_FOLDER}`;
      return {
        ...reached(notes.map(titleOf), trimmedText(action.note_title), line),
        act() {
          void keep({ stickynotes: changed('stickynotes', notes, { folderId: folder?.id ?? null }) });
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
      if (folderNamed(name)) throw new Refusal('已经有这个分组了');
      return {
        line: `新建分组${quoted(name)}`,
        act() {
          const folders = listOf('stickyFolders');
          void keep({ stickyFolders: [...folders, newFolder(folders, name, Date.now())] });
        },
      };
    },
  },
  rename_sticky_folder: {
    label: '重命名便利贴分组',
    fields: 'old_name、new_name',
    plan({ old_name, new_name }) {
      const name = newFolderName(new_name);
      const folders = listOf('stickyFolders').filter((folder) => folder.name === old_name);
      const target = found(folders, FOLDER)[0]!;
      return {
        line: `${quoted(target.name)} → ${quoted(name)}`,
        act() {
          const renamed = (folder: StickyFolder): StickyFolder => (folder === target ? { ...folder, name } : folder);
          void keep({ stickyFolders: listOf('stickyFolders').map(renamed) });
        },
      };
    },
  },
  delete_sticky_folder: {
    label: '删除便利贴分组',
    fields: 'id（优先）或 name（关键词）。里面的便利贴会移到「未分类」，不会删掉',
    plan(action) {
      const folder = folderToDelete(action);
      const notes = notesIn(folder);
      return {
        line: quoted(folder.name),
        details: notes.length > 0 ? [`里面的 ${notes.length} 张便利贴会留下，移到${NO_FOLDER}`] : [],
        act() {
          const stickynotes = changed('stickynotes', notes, { folderId: null });
          void keep({ stickyFolders: without('stickyFolders', [folder]), stickynotes });
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
