/*
 * Connects the challenge page to the shell: it registers the route, publishes what other modules
 * may call, and draws the list or one run with the sidebar beside it. `start` subscribes to the
 * stored data and to the end of the night, and `enter` chooses the view. After that a change of
 * the data leads to a full redraw from the store, as long as this route is open.
 */
import { render } from 'lit-html';
import { byId, onClick } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { onNightOver } from '../../../shell/ui/page/new-day';
import { focusLater } from '../../../shell/ui/page/outside';
import { parseHash, refreshPage, registerPage } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import { getChallengeDef } from '../shared/challenge-definitions';
import { openAchievementModal } from './achievement-album';
import { challengeDetail } from './challenge-detail';
import { challengeList } from './challenge-list';
import { sidebarSummary } from './challenge-sidebar';
import { findInstance } from './challenge-store';
import { render as renderGrowth } from './growth-page';
import { bindProfileEditor } from './profile-editor';

/**
 * Keys whose change redraws the page. `challengeEvents` need not be here: a check-in writes the
 * day snapshots along with the log, and `challengeProgress` reports them.
 */
const SHOWN_KEYS = [
  ...(['challengeProgress', 'challengeInstances', 'userAchievements'] as const),
  ...(['lifeSimEvents', 'lifeSimProfile', 'bodyStats', 'userData', 'studyGoals'] as const),
];

/**
 * Meant to run once, because nothing here unsubscribes: a second run would double every redraw.
 */
function start(): void {
  onClick('challenge-sidebar-list', () => Router.navigateTo('challenge'));
  onClick('challenge-sidebar-album', openAchievementModal);
  bindProfileEditor();
  // Changes also arrive while another page is open; that page is left alone, and `enter` draws the
  // current state on the next visit.
  const refresh = (): void => void (parseHash().module === 'challenge' && refreshPage());
  for (const key of SHOWN_KEYS) Store.on(key, refresh);
  onNightOver(refresh);
}

/**
 * Shows exactly one of the two views. The detail view is made visible before it is drawn.
 */
function enter(instanceId?: string): void {
  byId('challenge-list-view')!.hidden = Boolean(instanceId);
  byId('challenge-detail-view')!.hidden = !instanceId;
  if (instanceId) renderDetail(instanceId);
  else renderList();
}

/**
 * Null when all items are done, and also for a run that has ended, since it has no check-in card.
 */
const firstOpenCheckin = (): HTMLElement | null => document.querySelector('.checkin-item:not(.done) .js-checkin-item');

export const ChallengeModule = { openAchievementModal, renderDetail };

export function registerChallengePage(): void {
  publish('ChallengeModule', ChallengeModule);
  registerPage({
    route: 'challenge',
    start,
    enter,
    // On a run's page the new record is a check-in, so the first open box gets the focus. The list
    // has no such box and answers false.
    newRecord: (instanceId) => (instanceId ? focusLater(firstOpenCheckin, 100) : false),
  });
}

function renderList(): void {
  const list = byId('challenge-list');
  if (list) render(challengeList(), list);
  renderGrowth('challenge-growth');
  renderSidebar();
}

/** An instance that is gone, or whose challenge is no longer offered, leads back to the list. */
function renderDetail(instanceId: string): void {
  const detail = byId('challenge-detail-view');
  const instance = findInstance(instanceId);
  const definition = getChallengeDef(instance?.definitionId ?? '');
  if (!instance || !definition) {
    // Leaves before anything is drawn; the list that follows draws the sidebar itself.
    Router.navigateTo('challenge');
    return;
  }
  if (detail) render(challengeDetail({ instance, definition }), detail);
  renderSidebar();
}

function renderSidebar(): void {
  const summary = byId('challenge-sidebar-summary');
  if (summary) render(sidebarSummary(), summary);
}
