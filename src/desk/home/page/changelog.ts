import { html, render, type TemplateResult } from 'lit-html';
import { dayText } from '../../../base/data/shared/day-names';
import { byId, onClick } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { Router } from '../../../shell/ui/page/router';
import { CHANGELOG, letterOf, WELCOME } from '../shared/letters';

const READ_VERSION_KEY = 'changelogReadVersion';
/** The splash has gone. */
const OPENS_AFTER_MS = 800;

const [newest] = CHANGELOG;

let comesByItself = false;

/** A letter is put away on purpose: neither a turned wheel nor another page closes it, nor a key one that nobody has asked for. */
const dialog = new Dialog('changelog-modal', {
  close: (reason) =>
    (reason === 'button' || reason === 'click' || (reason === 'escape' && !comesByItself)) && closeChangelog(),
});

function showDot(isUnread: boolean): void {
  byId('navbar-bell-dot')?.toggleAttribute('hidden', !isUnread);
}

function letterBody(text: string): TemplateResult {
  const { paragraphs, signOff } = letterOf(text);
  return html`${paragraphs.map((paragraph) => html`<p>${paragraph}</p>`)}
    <p class="changelog-sign-off">—— ${signOff}</p>`;
}

function news(): TemplateResult {
  const body =
    'text' in newest ? letterBody(newest.text) : html`<ul>${newest.items.map((item) => html`<li>${item}</li>`)}</ul>`;
  return html`<header><strong>${newest.version}</strong><time>${dayText(newest.date)}</time></header>${body}`;
}

function renderChangelog(): void {
  const isNewHere = comesByItself && !Store.load(READ_VERSION_KEY);
  byId('changelog-first-diary')!.hidden = !isNewHere || !modules.openDiaryEditModal;
  render(isNewHere ? letterBody(WELCOME) : news(), byId('changelog-list')!);
}

export function openChangelog(): void {
  renderChangelog();
  dialog.open(byId('changelog-close'));
}

function closeChangelog(): void {
  comesByItself = false;
  dialog.close();
  void Store.save(READ_VERSION_KEY, newest.version);
  showDot(false);
}

onClick('changelog-first-diary', () => {
  closeChangelog();
  Router.navigateTo('memo', 'diary');
  modules.openDiaryEditModal?.(null);
});

/** At the first start of a release its letter opens by itself; at the very first one, a few words of welcome. */
export function checkUnreadChangelog(): void {
  if (Store.load(READ_VERSION_KEY) === newest.version) return;
  showDot(true);
  setTimeout(() => {
    comesByItself = true;
    openChangelog();
  }, OPENS_AFTER_MS);
}
