/*
 * Turns one diary into a PDF and offers it as a file. exportDiaryToPdf has the page built as
 * detached elements, waits for it to be printed, then for the file to be saved, and reports each
 * outcome in a toast.
 */
import { el } from '../../../base/dom/page/elements';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { offerFile } from '../../../shell/ui/page/downloads';
import { showMarkdown } from '../../../shell/ui/page/markdown';
import { printToPdf } from '../../../shell/ui/page/print';
import { showToast } from '../../../shell/ui/page/toast';

/** "" for a diary of elsewhere that doesn't tell. */
export function writingTime({ timestamp }: Partial<DiaryRecord>): string {
  return timestamp ? new Date(timestamp).toLocaleTimeString('zh-CN', { hour12: false }) : '';
}

function paper(diary: DiaryRecord): HTMLElement {
  const body = el('div', { class: 'prose' });
  showMarkdown(body, diary.content, { byHand: true });
  return el(
    'div',
    { class: 'diary-paper' },
    el('h1', {}, `Lorwen日记 · ${diary.date}`),
    el('p', {}, writingTime(diary)),
    body,
    el('footer', {}, 'Lorwen · 日子慢慢过，小事好好记'),
  );
}

export async function exportDiaryToPdf(diary: DiaryRecord): Promise<void> {
  showToast('正在生成 PDF...', 'info');
  // Covers building, printing and saving alike, so a failure in one of them ends in the error
  // toast and callers need no catch. A falsy answer from offerFile is no error and gets a warning
  // instead.
  try {
    const pdf = await printToPdf(paper(diary));
    const isSaved = await offerFile(`Lorwen日记-${diary.date}.pdf`, pdf, 'application/pdf');
    if (isSaved) showToast('PDF 导出成功');
    else showToast('PDF 没有存下来，再导出一次试试', 'warning');
  } catch (error) {
    console.error('PDF 导出失败:', error);
    showToast('PDF 导出失败，请重试', 'error');
  }
}
