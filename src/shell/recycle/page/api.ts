import type { TrashEntry } from '../../store/shared/records';

declare module '../../modules/page/modules' {
  interface Modules {
    moveToTrash(type: TrashEntry['type'], item: TrashEntry['item'], label?: string): void; // item: the whole record, it goes back as it is
    openTrashModal(): void;
    initTrashModal(): void;
    restoreLatestFromTrash(): Promise<void>; // tells the user, then reloads the page unless a task or a reply is running
  }
}
