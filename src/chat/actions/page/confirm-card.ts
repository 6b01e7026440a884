import { localDateStr } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { byId, el } from '../../../base/dom/page/elements';
import { showToast } from '../../../shell/ui/page/toast';
import type { ChatAction } from '../shared/actions';
import { cardTexts } from '../shared/card-texts';
import { CardRow } from './card-row';
import { carryOut } from './dispatcher';
import { understood } from './understood';

/** What was done, and under each action that wasn't, why. */
function showResult(rows: readonly CardRow[], problems: readonly (string | null)[]): HTMLElement {
  const failed = problems.filter((problem) => problem !== null).length;
  const done = problems.length - failed;
  for (const [index, row] of rows.entries()) row.conclude(problems[index]!);
  return el(
    'p',
    { class: 'ai-card-result', role: 'status' },
    el('span', { hidden: done === 0 }, '✓ '),
    `已执行 ${done} 条`,
    failed > 0 && el('span', { class: 'ai-card-problem' }, `，${failed} 条失败`),
  );
}

/** Whether the newest card still waits for the user's word: nothing of it is written yet. */
export function isCardOpen(): boolean {
  const newest = [...document.querySelectorAll('#ai-messages .ai-card')].at(-1);
  return Boolean(newest?.querySelector('.ai-card-buttons .btn-primary:not([hidden])'));
}

/**
 * Shows what a reply wants to write into the user's tools. Nothing of it happens before the user says so. "今天" is the
 * day on which they `asked`. `isPart`: the reply had more, which nobody can read.
 */
export function renderConfirmCard(
  proposed: readonly ChatAction[],
  asked = new Date(),
  isPart = false,
): HTMLElement | undefined {
  const list = byId('ai-messages');
  const actions = proposed.map(understood);
  if (!list || actions.length === 0) return undefined;
  const rows = actions.map((action, index) => new CardRow(action, asked, actions.slice(0, index)));
  const { title, confirm, onlyDeletes, hint } = cardTexts(actions);
  const yes = el('button', { class: `btn btn-primary ${onlyDeletes ? 'btn-danger' : ''}`, type: 'button' }, confirm);
  const no = el('button', { class: 'btn btn-quiet', type: 'button' }, '取消');
  const heading = el('h3');
  const day = localDateStr(asked) === localDateStr() ? '' : dayName(localDateStr(asked), localDateStr());
  const buttons = el('div', { class: 'ai-card-buttons' }, hint && el('span', { class: 'hint' }, hint), no, yes);
  const card = el(
    'section',
    { class: 'card ai-card', 'aria-label': title },
    heading,
    day && el('p', { class: 'hint' }, `这是${day}说的，里面的「今天」就是${day}`),
    el('ul', {}, ...rows.map(({ element }) => element)),
    isPart && el('p', { class: 'ai-card-problem' }, '后面还有没说完整的，不在这张卡片上'),
    buttons,
  );
  /** What can't be done isn't offered. */
  const offer = (): void => {
    const canBeDone = rows.some((row) => row.canBeDone);
    heading.textContent = canBeDone ? title : '✦ 这件事现在做不了';
    yes.hidden = !canBeDone;
    no.textContent = canBeDone ? '取消' : '知道了';
  };
  offer();

  no.addEventListener('click', () => {
    card.remove();
    byId('ai-input')?.focus();
  });
  // What is confirmed is what was read.
  yes.onclick = async () => {
    const isAsShown = rows.map((row) => row.refresh()).every(Boolean);
    offer();
    if (!isAsShown) return showToast('内容有变化，看一眼再确认吧', 'info');
    const asking = rows.map((row) => row.asks).find(Boolean);
    asking?.focus();
    if (asking) return showToast('对得上的不止一个，先选一下是哪个', 'info');
    const chosen = rows.filter((row) => row.action);
    if (chosen.length === 0) return showToast('一条都没勾，什么也不用做', 'info');
    for (const button of [yes, no]) button.disabled = true;
    // First: an action may lead to another page and its input.
    byId('ai-input')?.focus();
    const problems = carryOut(
      chosen.map((row) => row.action!),
      asked,
    );
    buttons.replaceWith(showResult(chosen, await problems));
  };
  list.append(card);
  return card;
}
