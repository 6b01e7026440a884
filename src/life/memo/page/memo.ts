import { onClick } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { Router } from '../../../shell/ui/page/router';
import { handleAiDiaryDraft, refreshAiDraftBtn } from './ai-draft';
import { initDiaryEditor } from './diary-editor';
import { initDiaryListEvents, renderDiaryList } from './diary-list';
import { initDiaryPreview } from './diary-preview';
import { initPetDiaryListEvents, renderPetDiaryList } from './pet-diary-list';
import { initTaskModule, renderTaskList } from './task-pane';

/** The diary side. */
function initMemoModule(): void {
  initDiaryEditor((date) => void refreshAiDraftBtn(date));
  onClick('diary-ai-draft-btn', () => void handleAiDiaryDraft());
  initDiaryPreview();
  initDiaryListEvents();
  initPetDiaryListEvents();
  Store.on('diaries', () => renderDiaryList());
  Store.on('moodRecords', () => renderDiaryList());
}

let started = false;

export function bootstrapMemo(): void {
  if (started) return;
  started = true;
  for (const button of document.querySelectorAll<HTMLElement>('.memo-tabs > .tab-btn'))
    button.addEventListener('click', () => Router.navigateTo('memo', button.dataset.tab));
  initMemoModule();
  initTaskModule();
  // With the window's next picture: the start doesn't wait for long lists.
  requestAnimationFrame(() => {
    renderDiaryList();
    renderPetDiaryList();
    renderTaskList();
  });
}
