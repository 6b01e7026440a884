/*
 * Connects the memo page with the shell: it registers what the shell may call and passes each call
 * on to the diary, pet diary or task code. The listeners are set up in start, followed by a first
 * drawing of the lists; enter then switches between the tabs by the address. Clicks on a tab go
 * through the router too, so that address and visible tab agree.
 */
import { byId, onClick, setPressed } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { dismissAll, focusLater, focusShown } from '../../../shell/ui/page/outside';
import { registerPage } from '../../../shell/ui/page/pages';
import { Router, redirect } from '../../../shell/ui/page/router';
import { handleAiDiaryDraft, refreshAiDraftBtn } from './ai-draft';
import { initDiaryEditor, openDiaryEditModal } from './diary-editor';
import { initDiaryListEvents, renderDiaryList, unhideDiary } from './diary-list';
import { followDueTasks } from './due-tasks';
import { initPetDiaryListEvents, renderPetDiaryList } from './pet-diary-list';
import { leaveEditedTask } from './task-form';
import { initTaskModule, leaveItinerary, removeTask, renderTaskList } from './task-pane';

/** The diary side. */
function initMemoModule(): void {
  initDiaryEditor((date) => void refreshAiDraftBtn(date), unhideDiary);
  onClick('diary-ai-draft-btn', () => void handleAiDiaryDraft());
  initDiaryListEvents();
  initPetDiaryListEvents();
  // The arrow function keeps whatever the event passes from being taken for an argument of
  // renderDiaryList.
  Store.on('diaries', () => renderDiaryList());
  Store.on('moodRecords', () => renderDiaryList());
}

/** Once, when the data are there. */
function start(): void {
  // A click only asks the router for the tab; marking the button and showing the content is left
  // to enter.
  for (const button of document.querySelectorAll<HTMLElement>('.memo-tabs > .tab-btn'))
    button.addEventListener('click', () => Router.navigateTo('memo', button.dataset.tab));
  initMemoModule();
  initTaskModule();
  followDueTasks();
  // With the window's next picture: the start doesn't wait for long lists.
  requestAnimationFrame(() => {
    renderDiaryList();
    renderPetDiaryList();
    renderTaskList();
  });
}

/**
 * Each name is both a valid tab in the address and the start of an element's id: a new one needs
 * its "-content" element, or enter fails on it.
 */
const TABS = ['diary', 'petdiary', 'task', 'reflection', 'media'];

/** Without a tab in the address the last one stays. */
function enter(tab?: string, period?: string): void {
  if (!tab) return;
  // An unknown tab is sent to the diary before anything has been switched, so the page never
  // stands there with every content hidden.
  if (!TABS.includes(tab)) {
    redirect('memo', 'diary');
    return;
  }
  for (const button of document.querySelectorAll<HTMLElement>('.memo-tabs > .tab-btn'))
    setPressed(button, button.dataset.tab === tab);
  for (const name of TABS) byId(`${name}-content`)!.style.display = name === tab ? 'block' : 'none';
  // Without a period the daily list is asked for explicitly, since renderTaskList by itself would
  // stay with the last one.
  if (tab === 'task') renderTaskList(period ?? 'daily');
  if (tab === 'petdiary') renderPetDiaryList();
}

/**
 * From the diary tab this opens an empty editor; from any other it leads to the field for a new
 * task, changing the tab first if need be. On the media tab, for example, the user ends up in the
 * task tab.
 */
function newRecord(tab = 'diary'): void {
  if (tab === 'diary') {
    dismissAll();
    openDiaryEditModal(null);
    return;
  }
  if (tab !== 'task') Router.navigateTo('memo', 'task');
  focusLater(() => byId('task-text'));
}

export function registerMemoPage(): void {
  registerPage({
    route: 'memo',
    section: 'memo-module',
    firstPart: 'diary',
    start,
    enter,
    leave: leaveItinerary,
    newRecord,
    search: () => focusShown('diary-search'),
    escape: leaveEditedTask,
    // The focus may be on a button inside the item, hence the search upwards. Outside a task
    // nothing happens, and removeTask asks the user before it deletes.
    deleteFocused(focused) {
      const item = focused.closest<HTMLElement>('.task-item');
      if (item) void removeTask(item);
    },
  });
}
