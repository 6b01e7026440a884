import { html, render, type TemplateResult } from 'lit-html';
import { dayText } from '../../../base/data/shared/day-names';
import { byId } from '../../../base/dom/page/elements';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { CHANGELOG, letterOf } from '../shared/letters';

const READ_VERSION_KEY = 'changelogReadVersion';
/** The splash has gone. */
const OPENS_AFTER_MS = 800;

const [newest] = CHANGELOG;
let closed = Promise.resolve();
let tellClosed = (): void => {};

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

function renderChangelog(): void {
  const list = byId('changelog-list');
  if (!list) return;
  const body =
    'text' in newest ? letterBody(newest.text) : html`<ul>${newest.items.map((item) => html`<li>${item}</li>`)}</ul>`;
  render(html`<header><strong>${newest.version}</strong><time>${dayText(newest.date)}</time></header>${body}`, list);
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
  tellClosed();
}

/** At the first start of a release its letter opens by itself. */
export function checkUnreadChangelog(): void {
  if (Store.load(READ_VERSION_KEY) === newest.version) return;
  showDot(true);
  closed = new Promise((done) => {
    tellClosed = done;
  });
  setTimeout(() => {
    comesByItself = true;
    openChangelog();
  }, OPENS_AFTER_MS);
}

/** Settles when no letter opens by itself any more: whatever else greets the user waits for it. */
export const letterClosed = (): Promise<void> => closed;
