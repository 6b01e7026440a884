import { localDateStr } from '../../../base/data/shared/dates';
import { ownValue } from '../../../base/data/shared/objects';
import { byId, el } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/start/page/modules';
import { Store } from '../../../shell/store/page/store';
import { ACTION_LABELS, type ChatAction } from '../shared/actions';
import { cardTexts } from '../shared/card-texts';
import { describeAction } from '../shared/preview';
import { runActions } from './dispatcher';

function row(action: ChatAction): HTMLElement {
  const context = { today: localDateStr(), diaries: Store.load('diaries', []) };
  const label = ownValue<string>(ACTION_LABELS, action.type) ?? String(action.type ?? '');
  return el('li', {}, el('span', { class: 'tag' }, label), el('p', {}, describeAction(action, context)));
}

/** Shows what a reply wants to write, and does it at the user's word. */
export function renderConfirmCard(actions: readonly ChatAction[]): void {
  const list = byId('ai-messages');
  if (!list || actions.length === 0) return;
  const { title, confirm, onlyDeletes } = cardTexts(actions);
  const rows = actions.map(row);
  const yes = el('button', { class: `btn btn-primary${onlyDeletes ? ' btn-danger' : ''}`, type: 'button' }, confirm);
  const no = el('button', { class: 'btn btn-quiet', type: 'button' }, '取消');
  const buttons = el('div', { class: 'ai-card-buttons' }, yes, no);
  const card = el('section', { class: 'ai-card card' }, el('h3', {}, title), el('ul', {}, ...rows), buttons);

  no.addEventListener('click', () => card.remove());
  yes.addEventListener('click', () => {
    const problems = runActions(actions);
    const failed = problems.filter((problem) => problem !== null).length;
    const result = `✓ 已执行 ${actions.length - failed} 条${failed ? `，${failed} 条失败` : ''}`;
    buttons.replaceWith(el('p', { class: 'ai-card-result', role: 'status' }, result));
  });
  list.append(card);
  modules.aiScrollToBottom?.();
}
