import type { DiaryRecord, StickyNote } from '../../../shell/store/shared/records';
import type { UserRecords } from './user-records';

export const titleOf = ({ title }: { title: string }): string => title || '无标题';

export const withList = (count: string, list: string): string => (list ? `${count}：${list}` : count);

/** The day, and whether the companion wrote the diary for the user. */
export const diaryDay = ({ date, ai }: DiaryRecord): string => `${date}${ai ? '（AI 代记）' : ''}`;

/** Gives each note the name of its folder. */
export function folderNames(records: UserRecords): (note: StickyNote) => string {
  const names = new Map(records.list('stickyFolders').map(({ id, name }) => [id, name]));
  return ({ folderId }) => names.get(folderId ?? '') ?? '未分类';
}

/** In the order in which the notes first name the folders. */
export function byFolder(records: UserRecords): Map<string, StickyNote[]> {
  const folderOf = folderNames(records);
  const folders = new Map<string, StickyNote[]>();
  for (const note of records.list('stickynotes')) {
    const folder = folderOf(note);
    folders.set(folder, [...(folders.get(folder) ?? []), note]);
  }
  return folders;
}
