/*
 * Fills the four cards of the day and opens the page behind a clicked one. updateTodayOverview
 * loads the records, lets the pure card functions work out number, hint and comment, and writes
 * these into the elements, with the numbers rolling to their new value. bindTodayOverview listens
 * on the container and looks up the route by the card's data-nav.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { ownValue } from '../../../base/data/shared/objects';
import { byId, setText } from '../../../base/dom/page/elements';
import { yuan } from '../../../life/accounting/shared/transactions';
import { Store } from '../../../shell/store/page/store';
import { Motion } from '../../../shell/ui/page/motion/motion';
import type { Route } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import { diaryCard, financeCard, studyCard, tasksCard } from '../shared/overview';
import { rollTo } from './roll-to';

/**
 * Keys are the data-nav values in the markup; a card whose name isn't listed here does nothing
 * when clicked.
 */
const PAGES: Readonly<Record<string, readonly [Route, string?]>> = {
  tasks: ['memo', 'task'],
  diary: ['memo', 'diary'],
  finance: ['finance', 'monthly'],
  study: ['study'],
};

export function updateTodayOverview(): void {
  const today = localDateStr();
  const tasks = tasksCard(Store.load('tasks', []), today);
  rollTo('today-tasks-count', tasks.value);
  setText('today-tasks-hint2', tasks.hint);
  setText('today-tasks-comment', tasks.comment);

  const diary = diaryCard(Store.load('diaries', []), today);
  // No diary shows as a dash, while no open task shows as 0.
  rollTo('today-diary-num', diary.value, '—');
  setText('today-diary-hint', diary.hint);
  setText('today-diary-comment', diary.comment);

  const finance = financeCard(Store.load('transactions', []), Store.load('budgets'), today);
  // Not through rollTo, which passes no format on: the amount has to roll as money.
  Motion.tickTo(byId('today-finance-amount'), finance.value, { format: yuan });
  setText('today-finance-hint', finance.hint);
  setText('today-finance-comment', finance.comment);

  const study = studyCard(Store.load('studyGoals', []));
  rollTo('today-study-count', study.value);
  setText('today-study-hint', study.hint);
  setText('today-study-comment', study.comment);
}

export function bindTodayOverview(): void {
  byId('today-overview')?.addEventListener('click', ({ target }) => {
    // The click may hit a text or an icon inside the card, so the card is searched for upwards.
    const card = (target as Element).closest<HTMLElement>('[data-nav]');
    const page = ownValue(PAGES, card?.dataset.nav);
    if (page) Router.navigateTo(...page);
  });
}
