import { ownValue } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { byId, el } from '../../../base/dom/page/elements';
import { showToast } from '../../../shell/ui/page/toast';
import type { ChatAction } from '../shared/actions';
import { cardTexts } from '../shared/card-texts';
import { NotFound, textOf } from '../shared/fields';
import { carryOut, planOf, reasonOf } from './dispatcher';
import { ACTION_KINDS } from './kinds';
import type { ActionKind } from './kinds/kind';

const WORDS_LENGTH = 80;

/** An action that can't be done, in the model's own words, without the names that only the protocol knows. */
function wordsOf({ type, ...fields }: ChatAction): string {
  if (!ownValue<ActionKind>(ACTION_KINDS, type)) return JSON.stringify({ type, ...fields });
  const words = Object.values(fields).map(textOf);
  return cutText(words.filter((word) => /[^\w-]|^\d/.test(word)).join(' · '), WORDS_LENGTH, '…');
}

/** What an action will do, or why it can't: read as the deed itself will read it. */
function descriptionOf(action: ChatAction, now: Date, mayBeMade: boolean): HTMLElement {
  try {
    const { line, details = [], text } = planOf(action, now);
    return el(
      'div',
      {},
      el('p', {}, line),
      ...details.filter(Boolean).map((detail) => el('p', { class: 'hint' }, detail)),
      text && el('details', {}, el('summary', { class: 'hint' }, '全文'), el('p', {}, text)),
    );
  } catch (error) {
    const words = wordsOf(action);
    const isOpen = mayBeMade && error instanceof NotFound;
    const problem = el('p', { class: 'ai-card-problem' }, `现在做不了：${reasonOf(error)}`);
    return el('div', {}, words && el('p', {}, words), !isOpen && problem);
  }
}

function rowOf(action: ChatAction, now: Date, earlier: readonly ChatAction[]): HTMLElement {
  const label = ownValue<ActionKind>(ACTION_KINDS, action.type)?.label ?? textOf(action.type);
  // An earlier action of the card may still make the record that this one is about.
  const mayBeMade = earlier.some(({ type }) => textOf(type).startsWith('add_'));
  return el('li', {}, el('span', { class: 'ai-card-label' }, label), descriptionOf(action, now, mayBeMade));
}

/** What was done, and under each action that wasn't, why. */
function showResult(rows: readonly HTMLElement[], problems: readonly (string | null)[]): HTMLElement {
  const failed = problems.filter((problem) => problem !== null).length;
  const done = problems.length - failed;
  for (const [index, problem] of problems.entries()) {
    rows[index]!.querySelector('.ai-card-problem')?.remove();
    if (problem !== null)
      rows[index]!.lastElementChild!.append(el('p', { class: 'ai-card-problem' }, `没做成：${problem}`));
  }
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
  const now = new Date();
  const describe = (): HTMLElement[] => actions.map((action, index) => rowOf(action, now, actions.slice(0, index)));
  let rows = describe();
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
  // What is confirmed is what was read.
  yes.onclick = async () => {
    const current = describe();
    if (current.some((row, index) => row.textContent !== rows[index]!.textContent)) {
      card.querySelector('ul')!.replaceChildren(...current);
      rows = current;
      showToast('内容有变化，看一眼再确认吧', 'info');
      return;
    }
    for (const button of [yes, no]) button.disabled = true;
    // First: an action may lead to another page and its input.
    byId('ai-input')?.focus();
    buttons.replaceWith(showResult(rows, await carryOut(actions, now)));
  };
  list.append(card);
}
