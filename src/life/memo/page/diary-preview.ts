/*
 * Shows one diary in a dialog, from where it can be exported or opened in the editor. The record
 * on display is kept in shown, which fill sets together with the elements, so both buttons act on
 * what the user sees. registerDiaryPreview must run once, to publish the openers and connect the
 * store and the buttons.
 */
import { weekDay } from '../../../base/data/shared/day-names';
import { byId, onClick } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { whileBusy } from '../../../shell/ui/page/busy';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showMarkdown } from '../../../shell/ui/page/markdown';
import { isPetDiary } from '../shared/diaries';
import { openDiaryEditModal } from './diary-editor';
import { exportDiaryToPdf, writingTime } from './diary-pdf';
import { getDiaries } from './diary-records';

let shown: DiaryRecord | undefined;

const dialog = new Dialog('diary-preview-modal');

function fill(diary: DiaryRecord): void {
  shown = diary;
  byId('diary-preview-title')!.textContent = weekDay(diary.date);
  byId('diary-preview-time')!.textContent = writingTime(diary);
  // Diaries that isPetDiary recognises can be read and exported here, but not edited.
  byId('diary-preview-edit')!.hidden = isPetDiary(diary);
  showMarkdown(byId('diary-preview-text')!, diary.content, { byHand: true });
}

export function showDiaryPreview(diary: DiaryRecord): void {
  fill(diary);
  dialog.open(byId('diary-preview-text'));
}

/** What another device or the chat makes of the diary meanwhile is what is shown, changed and exported. */
function follow(): void {
  const diary = getDiaries().find(({ id }) => id === shown?.id);
  // Only content and date are compared, so other changes to the record don't redraw the dialog. If
  // the diary has been deleted, the last text stays on display.
  const isChanged = diary?.content !== shown?.content || diary?.date !== shown?.date;
  if (dialog.isOpen && diary && isChanged) fill(diary);
}

export function showDiaryPreviewById(id: string): void {
  const diary = getDiaries().find((entry) => entry.id === id);
  if (diary) showDiaryPreview(diary);
}

export function registerDiaryPreview(): void {
  publish('showDiaryPreview', showDiaryPreview);
  publish('showDiaryPreviewById', showDiaryPreviewById);
  Store.on('diaries', follow);
  onClick('diary-preview-pdf', () =>
    whileBusy(byId('diary-preview-pdf')!, async () => shown && exportDiaryToPdf(shown)),
  );
  onClick('diary-preview-edit', () => {
    dialog.close();
    // Closing leaves shown as it is, so it can still be handed to the editor.
    openDiaryEditModal(shown ?? null);
  });
}
