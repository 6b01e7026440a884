/*
 * Tells of sticky notes and of projects made of nodes. For both, `now` gives only names, to show
 * what there is, and `byWords` gives the excerpt that fits the message. Names of notes are cut
 * where a login would follow, since they are told without being asked for.
 */
import { wordsOn } from '../../../../../desk/work-mode/shared/records';
import type { StickyNote, wmProject } from '../../../../../shell/store/shared/records';
import type { UserRecords } from '../../user-records';
import { type Area, searchable } from '../area';
import { NAMES_LOGIN } from '../nearest';
import { brief, listed } from '../telling';

const SHOWN_TITLES = 8;
const SHOWN_PROJECTS = 8;
const MAX_TITLE = 20; // characters

const titleOf = ({ title }: { title: string }): string => title || '无标题';

/** Gives each note the name of its folder. */
function folderNames(records: UserRecords): (note: StickyNote) => string {
  // Built once and kept by the returned function, so that function should be fetched once per
  // list, not per note. A note without a folder, or with an id that no folder has, counts as
  // unsorted.
  const names = new Map(records.list('stickyFolders').map(({ id, name }) => [id, name]));
  return ({ folderId }) => names.get(folderId ?? '') ?? '未分类';
}

/** In the order in which the notes first name the folders. */
function byFolder(records: UserRecords): Map<string, StickyNote[]> {
  const folderOf = folderNames(records);
  // Keyed by name, so folders that share a name are told as one.
  const folders = new Map<string, StickyNote[]>();
  for (const note of records.list('stickynotes')) {
    const folder = folderOf(note);
    folders.set(folder, [...(folders.get(folder) ?? []), note]);
  }
  return folders;
}

/** "lanmao2046" in "wifi密码 lanmao2046": only who asks for it is told. */
const LOGIN = new RegExp(`(?<=${NAMES_LOGIN.source})[^a-z\\d]*[a-z\\d].*`, 'is');

/** Notes without a title are known by how they begin. */
const nameOf = ({ title, content }: { title: string; content: string }): string =>
  `「${brief((title || content).replace(LOGIN, ''), MAX_TITLE)}」`;

export const stickyNotes: Area = {
  title: '便利贴',
  permission: 'stickynotes',

  now(records) {
    const count = records.list('stickynotes').length;
    // Without notes the first entry is false and there are no folders, so nothing is told.
    return [
      count > 0 && `共 ${count} 条，这里只列标题`,
      ...[...byFolder(records)].map(
        ([folder, notes]) => `${folder} ${notes.length} 条：${listed(notes.map(nameOf), SHOWN_TITLES)}`,
      ),
    ];
  },

  byWords(records) {
    const folderOf = folderNames(records);
    return searchable(
      records.list('stickynotes'),
      ({ title, content }) => `${title} ${content}`.trim(),
      ([note], excerpt) => {
        const { title } = note!;
        // The title is part of the searched text but is told separately. From "买菜 鸡蛋" with the
        // title "买菜" only "鸡蛋" is left; an excerpt that starts further on stays whole.
        const content = title && excerpt.startsWith(title) ? excerpt.slice(title.length).trim() : excerpt;
        return `便利贴「${titleOf(note!)}」（${folderOf(note!)}）：${content}`;
      },
    );
  },
};

const projectName = ({ name }: wmProject): string => name || '未命名项目';

/**
 * A project without `nodes` gives an empty outline. Nodes without words get no brackets.
 */
const outline = ({ nodes = [] }: wmProject): string =>
  nodes
    .map((node) => {
      const words = wordsOn(node);
      return `${titleOf(node)}${words && `（${words}）`}`;
    })
    .join('、');

export const projects: Area = {
  title: '思维链',
  permission: 'workspace',

  now(records) {
    const all = records.list('workModeProjects').map((project) => `「${projectName(project)}」`);
    return [all.length > 0 && `${all.length} 个项目：${listed(all, SHOWN_PROJECTS, '个')}`];
  },

  // The searched text starts with the name, so a project can be found by it even when it has no
  // nodes.
  byWords: (records) =>
    searchable(
      records.list('workModeProjects'),
      (project) => `${projectName(project)}：${outline(project)}`,
      (_same, excerpt) => `思维链项目 ${excerpt}`,
    ),
};
