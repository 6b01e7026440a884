import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { Router } from '../../../shell/ui/page/router';
import { handleAiDiaryDraft, refreshAiDraftBtn } from './ai-draft';
import { initDiaryEditor } from './diary-editor';
import { initDiaryListEvents, renderDiaryList } from './diary-list';
import { initDiaryPreview } from './diary-preview';
import { initPetDiaryListEvents, renderPetDiaryList } from './pet-diary-list';
import { initTaskModule } from './task-pane';

const TABS = ['diary', 'petdiary', 'task', 'reflection', 'media'];

function showTab(chosen: string): void {
  for (const button of document.querySelectorAll<HTMLElement>('.memo-tabs > .tab-btn'))
    button.classList.toggle('active', button.dataset.tab === chosen);
  for (const tab of TABS) byId(`${tab}-content`)!.style.display = tab === chosen ? 'block' : 'none';
}

function initTabs(): void {
  for (const button of document.querySelectorAll<HTMLElement>('.memo-tabs > .tab-btn'))
    button.addEventListener('click', () => {
      showTab(button.dataset.tab!);
      if (button.dataset.tab === 'petdiary') renderPetDiaryList();
      Router.navigateTo('memo', button.dataset.tab);
    });
}

/** The diary side. */
function initMemoModule(): void {
  initDiaryEditor((date) => void refreshAiDraftBtn(date));
  byId('diary-ai-draft-btn')!.addEventListener('click', () => void handleAiDiaryDraft());
  initDiaryPreview();
  initDiaryListEvents();
  initPetDiaryListEvents();
  renderDiaryList();
  renderPetDiaryList();
  Store.on('diaries', () => renderDiaryList());
  Store.on('moodRecords', () => renderDiaryList());
}

let started = false;

export function bootstrapMemo(): void {
  if (started) return;
  started = true;
  initTabs();
  initMemoModule();
  initTaskModule();
}
