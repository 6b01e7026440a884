import { render } from 'lit-html';
import { byId, onClick } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import type { Route } from '../../../shell/ui/page/api';
import { parseHash, Router } from '../../../shell/ui/page/router';
import { getChallengeDef } from '../shared/challenge-definitions';
import { bindAchievementModal, openAchievementModal } from './achievement-album';
import { challengeDetail } from './challenge-detail';
import { challengeList } from './challenge-list';
import { sidebarSummary } from './challenge-sidebar';
import { findInstance } from './challenge-store';
import { render as renderGrowth } from './growth-page';
import { bindProfileEditor } from './profile-editor';

export function init(): void {
  onClick('challenge-sidebar-list', () => Router.navigateTo('challenge'));
  onClick('challenge-sidebar-album', openAchievementModal);
  bindAchievementModal();
  bindProfileEditor();
  Store.on('userAchievements', renderSidebar);
  // The window stays open for weeks: coming back to it may be another day.
  window.addEventListener('focus', () => onRouteChange(parseHash()));
}

export function onRouteChange({ module, subModule }: { module: Route; subModule?: string }): void {
  const list = byId('challenge-list-view');
  const detail = byId('challenge-detail-view');
  if (module !== 'challenge' || !list || !detail) return;
  list.hidden = Boolean(subModule);
  detail.hidden = !subModule;
  if (subModule) renderDetail(subModule);
  else renderList();
}

export function renderList(): void {
  const list = byId('challenge-list');
  if (list) render(challengeList(), list);
  renderGrowth('challenge-growth');
  renderSidebar();
}

/** An instance that is gone, or whose challenge is no longer offered, leads back to the list. */
export function renderDetail(instanceId: string): void {
  const detail = byId('challenge-detail-view');
  const instance = findInstance(instanceId);
  const definition = getChallengeDef(instance?.definitionId ?? '');
  if (!instance || !definition) {
    Router.navigateTo('challenge');
    return;
  }
  if (detail) render(challengeDetail({ instance, definition, refresh: () => renderDetail(instanceId) }), detail);
  renderSidebar();
}

function renderSidebar(): void {
  const summary = byId('challenge-sidebar-summary');
  if (summary) render(sidebarSummary(), summary);
}
