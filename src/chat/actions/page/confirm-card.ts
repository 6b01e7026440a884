import { localDateStr, tsToLocalDate } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import { byId, el } from '../../../base/dom/page/elements';
import type { CardEntry, ChatCard, Ms } from '../../../shell/store/shared/records';
import { textButton } from '../../../shell/ui/page/text-button';
import { showToast } from '../../../shell/ui/page/toast';
import type { ChatAction } from '../shared/actions';
import { cardTexts } from '../shared/card-texts';
import { CardRow, endedRow, problem } from './card-row';
import { cardOf, changeEntries, newCard } from './cards';
import { carryOut } from './dispatcher';

type Counted = Pick<CardEntry, 'state'>;

/** What was done, and how much wasn't. */
function resultOf(entries: readonly Counted[]): HTMLElement {
  const count = (...states: CardEntry['state'][]): number =>
    entries.filter(({ state }) => states.includes(state)).length;
  const [done, failed] = [count('written', 'writing'), count('failed')];
  return el(
    'p',
    { class: 'ai-card-result', role: 'status' },
    el('span', { hidden: done === 0 }, '✓ '),
    `已执行 ${done} 条`,
    failed > 0 && el('span', { class: 'ai-card-problem' }, `，${failed} 条失败`),
  );
}

/** Draws a stored card anew in its place. */
export function redrawCard(id: string): void {
  const drawn = [...document.querySelectorAll<HTMLElement>('.ai-card')].find(({ dataset }) => dataset.id === id);
  const card = cardOf(id);
  if (card) drawn?.replaceWith(cardElement(card));
  else drawn?.remove();
}

/** The day on which it was asked; "" for today. */
export const askedOn = (asked: Ms): string =>
  tsToLocalDate(asked) === localDateStr() ? '' : dayName(tsToLocalDate(asked), localDateStr());

/** Where a card was left for longer than its day. */
function dayHint(asked: Ms): HTMLElement | false {
  const day = askedOn(asked);
  return day !== '' && el('p', { class: 'hint' }, `这是${day}说的，里面的「今天」就是${day}`);
}

/** A card on which nothing waits for the user any more. What wasn't done can be tried again. */
function endedCard({ id, asked, entries }: ChatCard): HTMLElement {
  const isOff = ({ state }: CardEntry): boolean => state === 'cancelled' || state === 'replaced';
  // What could never be done wasn't tried.
  const done = entries.filter((entry) => !isOff(entry) && (entry.state !== 'failed' || entry.made !== undefined));
  const title = done.length > 0 ? '✦ 已经处理' : '✦ 没有写入';
  const canReopen = ({ state }: CardEntry): boolean => state === 'cancelled' || state === 'failed';
  const reopen = (): void => {
    void changeEntries(id, (entry) => (canReopen(entry) ? { state: 'open' } : undefined));
    redrawCard(id);
  };
  return el(
    'section',
    { class: 'card ai-card ai-card-ended', 'aria-label': title, 'data-id': id },
    el('h3', {}, title),
    entries.some(({ line = '' }) => /今天|昨天|明天/.test(line)) && dayHint(asked),
    el('ul', {}, ...entries.map(endedRow)),
    el(
      'div',
      { class: 'ai-card-buttons' },
      done.length > 0 && resultOf(done),
      entries.some(canReopen) && textButton('重新打开', reopen, 'btn-quiet'),
    ),
  );
}

/** What a reply wants to write into the user's tools, or has written. Nothing of it happens before the user says so. */
export function cardElement(card: ChatCard): HTMLElement {
  const { id, asked: at, isPart, entries, words } = card;
  const places = entries.flatMap(({ state }, place) => (state === 'open' ? place : []));
  const open = places.map((place) => entries[place]!);
  if (open.length === 0) return endedCard(card);
  const asked = new Date(at);
  const actions = open.map(({ action }) => action);
  const isOneMatter = actions.length === 1 || actions.every(({ type }) => type === 'add_transaction');
  const rows = actions.map(
    (action, place) => new CardRow(action, asked, actions.slice(0, place), isOneMatter ? words : ''),
  );
  const { title, confirm, onlyDeletes, hint } = cardTexts(actions);
  const yes = el('button', { class: `btn btn-primary ${onlyDeletes ? 'btn-danger' : ''}`, type: 'button' }, confirm);
  const no = el('button', { class: 'btn btn-quiet', type: 'button' }, '取消');
  const heading = el('h3');
  const buttons = el('div', { class: 'ai-card-buttons' }, hint && el('span', { class: 'hint' }, hint), no, yes);
  const element = el(
    'section',
    { class: 'card ai-card', 'aria-label': title, ...(id && { 'data-id': id }) },
    heading,
    dayHint(at),
    el('ul', {}, ...entries.map((entry, place) => rows[places.indexOf(place)]?.element ?? endedRow(entry))),
    isPart === true && problem('后面还有没说完整的，不在这张卡片上'),
    buttons,
  );
  const canBeDone = (): boolean => rows.some((row) => row.canBeDone);
  /** What can't be done isn't offered. */
  const offer = (): void => {
    heading.textContent = canBeDone() ? title : '✦ 这件事现在做不了';
    yes.hidden = !canBeDone();
    no.textContent = canBeDone() ? '取消' : '知道了';
  };
  offer();

  /** Stores what becomes of the open entries. */
  const end = (changeOf: (row: CardRow) => Partial<CardEntry>): Promise<boolean> =>
    changeEntries(id, (_, place) => {
      const row = rows[places.indexOf(place)];
      return row && { line: row.line, ...changeOf(row) };
    });
  no.addEventListener('click', () => {
    const isOff = canBeDone();
    void end((row) => (isOff ? { state: 'cancelled' } : { state: 'failed', problem: row.fault }));
    if (id && isOff) redrawCard(id);
    else element.remove();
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
    const appeal = rows.map((row) => row.appeal).find(Boolean);
    if (appeal) return showToast(appeal, 'info');
    const chosen = rows.filter((row) => row.canBeDone && row.action);
    if (chosen.length === 0) return showToast('一条都没勾，什么也不用做', 'info');
    for (const button of [yes, no]) button.disabled = true;
    // First: an action may lead to another page and its input.
    byId('ai-input')?.focus();
    const confirmed = chosen.map((row) => row.action!);
    const made = chosen.map((_, place) => Date.now() + place);
    // An application that ends now goes on with it at its next start, and makes nothing twice.
    if (id)
      await end((row) => {
        const place = chosen.indexOf(row);
        if (!row.canBeDone) return { state: 'failed', problem: row.fault };
        if (place < 0) return { state: 'cancelled' };
        return { state: 'writing', action: row.settledAction, made: made[place]! };
      });
    const problems = await carryOut(confirmed, asked, id ? made : undefined);
    const results = problems.map(
      (reason): Pick<CardEntry, 'state' | 'problem'> =>
        reason === null ? { state: 'written' } : { state: 'failed', problem: reason },
    );
    void changeEntries(id, (entry) => results[made.indexOf(entry.made ?? -1)]);
    const isAll = rows.every((row) => row.canBeDone) && problems.every((reason) => reason === null);
    if (id && !isAll) return redrawCard(id);
    for (const [place, row] of chosen.entries()) row.conclude(problems[place]!);
    buttons.replaceWith(resultOf(results));
  };
  return element;
}

/** Offers actions that belong to no message; they are gone with the page. */
export function renderConfirmCard(actions: readonly ChatAction[], asked = new Date()): HTMLElement | undefined {
  const list = byId('ai-messages');
  if (!list || actions.length === 0) return undefined;
  const card = cardElement({ id: '', ...newCard(actions, asked) });
  list.append(card);
  return card;
}
