import { localDateStr } from '../../../base/data/shared/dates';
import { ownValue } from '../../../base/data/shared/objects';
import { byId, el } from '../../../base/dom/page/elements';
import { ACTION_LABELS, type ChatAction } from '../shared/actions';
import { cardTexts } from '../shared/card-texts';
import { textOf } from '../shared/fields';
import { describeAction, unseenText } from '../shared/preview';
import { runActions } from './dispatcher';
import { forecast } from './forecast';
import { listOf } from './handlers/lists';

function rowOf(action: ChatAction): HTMLElement {
  const { fields, lines = [] } = forecast(action);
  const context = { today: localDateStr(), diaries: listOf('diaries') };
  const text = unseenText(action);
  return el(
    'li',
    {},
    el('span', { class: 'ai-card-label' }, ownValue<string>(ACTION_LABELS, action.type) ?? textOf(action.type)),
    el(
      'div',
      {},
      el('p', {}, describeAction({ ...action, ...fields }, context)),
      ...lines.filter(Boolean).map((line) => el('p', { class: 'hint' }, line)),
      text && el('details', {}, el('summary', { class: 'hint' }, '全文'), el('p', {}, text)),
    ),
  );
}

/** What was done, and under each action that wasn't, why. */
function showResult(rows: readonly HTMLElement[], problems: readonly (string | null)[]): HTMLElement {
  const failed = problems.filter((problem) => problem !== null).length;
  const done = problems.length - failed;
  for (const [index, problem] of problems.entries())
    if (problem !== null)
      rows[index]!.lastElementChild!.append(el('p', { class: 'ai-card-problem' }, `没做成：${problem}`));
  return el(
    'p',
    { class: 'ai-card-result', role: 'status' },
    el('span', { hidden: done === 0 }, '✓ '),
    `已执行 ${done} 条`,
    failed > 0 && el('span', { class: 'ai-card-problem' }, `，${failed} 条失败`),
  );
}

/** Shows what a reply wants to write into the user's tools. Nothing of it happens before the user says so. */
export function renderConfirmCard(actions: readonly ChatAction[]): void {
  const list = byId('ai-messages');
  if (!list || actions.length === 0) return;
  const { title, confirm, onlyDeletes, warning } = cardTexts(actions);
  const rows = actions.map(rowOf);
  const yes = el('button', { class: `btn btn-primary ${onlyDeletes ? 'btn-danger' : ''}`, type: 'button' }, confirm);
  const no = el('button', { class: 'btn btn-quiet', type: 'button' }, '取消');
  const buttons = el('div', { class: 'ai-card-buttons' }, warning && el('span', { class: 'hint' }, warning), no, yes);
  const card = el(
    'section',
    { class: 'card ai-card', 'aria-label': title },
    el('h3', {}, title),
    el('ul', {}, ...rows),
    buttons,
  );

  no.addEventListener('click', () => {
    card.remove();
    byId('ai-input')?.focus();
  });
  yes.addEventListener('click', () => {
    // First: an action may lead to another page and its input.
    byId('ai-input')?.focus();
    buttons.replaceWith(showResult(rows, runActions(actions)));
  });
  list.append(card);
}
