import type { StickyNote } from '../../../shell/store/shared/records';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    getStickyNotes(): StickyNote[]; // archived ones too
    addStickyNote(title: string, content: string, color?: string, folderId?: string | null): StickyNote;
    deleteStickyNote(id: string): void; // into the recycle bin, without a question
    openStickyDetail(id: string): void;
    renderBoard(options?: { silent?: boolean }): void; // silent: no fade-in
    renderSidebar(): void; // the folder list
  }
}
