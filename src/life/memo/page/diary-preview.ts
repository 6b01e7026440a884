import { byId } from '../../../base/dom/page/elements';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { animClose, animOpen, setModalJustOpened } from '../../../shell/ui/page/dialogs';
import { showMarkdown } from '../../../shell/ui/page/markdown';
import { exportDiaryToPdf, writingTime } from './diary-pdf';
import { getDiaries } from './diary-records';

let shown: DiaryRecord | undefined;

const modal = (): HTMLElement => byId('diary-preview-modal')!;

export function showDiaryPreview(diary: DiaryRecord): void {
  shown = diary;
  byId('diary-preview-title')!.textContent = diary.date;
  byId('diary-preview-time')!.textContent = writingTime(diary);
  showMarkdown(byId('diary-preview-text')!, diary.content, { breaks: true });
  animOpen(modal());
  setModalJustOpened();
}

export function showDiaryPreviewById(id: string): void {
  const diary = getDiaries().find((entry) => entry.id === id);
  if (diary) showDiaryPreview(diary);
}

export function initDiaryPreview(): void {
  byId('diary-preview-pdf')!.addEventListener('click', () => shown && void exportDiaryToPdf(shown));
  byId('diary-preview-close')!.addEventListener('click', () => animClose(modal()));
}
