import { el } from '../../../base/dom/page/elements';
import type { DiaryRecord } from '../../../shell/store/shared/records';
import { whenDownloaded } from '../../../shell/ui/page/downloads';
import { showMarkdown } from '../../../shell/ui/page/markdown';
import { showToast } from '../../../shell/ui/page/toast';

/** Fixed colours and sizes: paper looks the same in every skin. */
const PAPER = 'padding:40px;background:#fff;color:#3d3229;font-family:"Source Sans 3","Microsoft YaHei",sans-serif';
const HEADING = 'margin:0 0 8px;padding-bottom:12px;border-bottom:2px solid #3d3229;font-family:inherit;font-size:24px';
const TIME = 'margin-bottom:24px;color:#7a6c5e;font-size:12px';
const BODY = 'font-size:14px;line-height:1.8';
const FOOTER =
  'margin-top:40px;padding-top:12px;border-top:1px solid #e8e0d5;color:#7a6c5e;font-size:11px;text-align:center';

/** "" for a diary of elsewhere that doesn't tell. */
export function writingTime({ timestamp }: Partial<DiaryRecord>): string {
  return timestamp ? new Date(timestamp).toLocaleTimeString('zh-CN', { hour12: false }) : '';
}

function paper(diary: DiaryRecord): HTMLElement {
  const body = el('div', { class: 'prose', style: BODY });
  showMarkdown(body, diary.content, { byHand: true });
  return el(
    'div',
    { class: 'diary-paper', style: PAPER },
    el('h1', { style: HEADING }, `Lorwen日记 · ${diary.date}`),
    el('div', { style: TIME }, writingTime(diary)),
    body,
    el('div', { style: FOOTER }, 'Lorwen · 日子慢慢过，小事好好记'),
  );
}

export async function exportDiaryToPdf(diary: DiaryRecord): Promise<void> {
  // Larger than the main window's own script.
  const writer = await import('./pdf-writer').catch(() => null);
  if (!writer) {
    showToast('PDF 导出功能加载中，请稍后重试', 'warning');
    return;
  }
  showToast('正在生成 PDF...', 'info');
  try {
    const name = `Lorwen日记-${diary.date}.pdf`;
    const saved = whenDownloaded(name);
    await writer.elementToPdf(paper(diary), name);
    if (await saved) showToast('PDF 导出成功');
    else showToast('PDF 没有存下来，再导出一次试试', 'warning');
  } catch (error) {
    console.error('PDF 导出失败:', error);
    showToast('PDF 导出失败，请重试', 'error');
  }
}
