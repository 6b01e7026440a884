import { html, nothing, render, type TemplateResult } from 'lit-html';
import { keyed } from 'lit-html/directives/keyed.js';
import { visibleText } from '../../../../base/data/shared/visible-text';
import { byId } from '../../../../base/dom/page/elements';
import { isComposing, isTyping, PRESS_MS } from '../../../../base/dom/page/keys';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { AgentConfirmAnswer, AgentProgressEvent } from '../../../../shell/bridge/shared/types';
import { Store } from '../../../../shell/store/page/store';
import { replyNodes } from '../../../../shell/ui/page/conversation/reply-nodes';
import { showNotice } from '../../../../shell/ui/page/notices';
import { isAnythingOpen } from '../../../../shell/ui/page/outside';
import { Router } from '../../../../shell/ui/page/router';
import { playTones } from '../../../../shell/ui/page/sound/sfx';
import { showToast } from '../../../../shell/ui/page/toast';
import { autonomyLevel } from '../../../shared/agent-settings';
import type { CallContent } from '../../shared/call-content';
import { type ConfirmRequest, confirmationOf } from '../../shared/confirmation';
import { composer } from '../composer/input-box';
import { tasks } from '../tasks/running-tasks';
import type { Task } from '../tasks/task';
import { grants } from './grants';

const MAX_OPTIONS = 4;
const ANSWER_LENGTH = 200;

interface Card {
  request: ConfirmRequest;
  task: Task;
}

/** Which calls of the card the user doesn't want. */
const leftOut = new Set<number>();
/** One is shown at a time, the oldest. */
let cards: readonly Card[] = [];
let shown: Card | undefined;
let shownAt = 0;
let leftAt = Number.NEGATIVE_INFINITY;
/** What stands in the box was begun before the card on the page appeared: it is no answer to it. */
let isOldText = false;

/** The second of two quick presses was still meant for the card, not for the box that has the focus now. */
export const isJustAnswered = (): boolean => performance.now() - leftAt < PRESS_MS;

/** Whether the text in the box would answer the agent's own question, which is open. */
export const isAnswering = (): boolean => shown?.request.takesWords === true && !isOldText && composer.text !== '';

export function answerInWords(text: string): void {
  if (shown) void answer(shown, { confirmed: true, answer: text });
}

/** Y and N answer it, as long as no text field has the focus. */
export const isAsking = (): boolean => shown !== undefined;

const place = (): HTMLElement => byId('agent-confirm-place')!;
/** Whether the page with the cards is open. */
const isInSight = (): boolean => composer.box.offsetParent !== null;

export function initCards(): void {
  tasks.onEvent.add(hear);
  tasks.onEnd.add((ended) => keep(({ task }) => task !== ended));
  tasks.onChange.add(draw);
  document.addEventListener('keydown', answerByKey);
  for (const event of ['focusin', 'focusout']) document.addEventListener(event, offerKeys);
  composer.box.addEventListener('input', () => {
    if (!composer.text) isOldText = false;
  });
  place().addEventListener('scroll', tellRest, { capture: true });
  new ResizeObserver(tellRest).observe(place());
}

/** Only where they work: in a field a letter is a letter. */
const offerKeys = (): void => void place().classList.toggle('without-keys', isTyping());

/** What lies below the edge would be allowed unread. */
function tellRest(): void {
  const body = place().querySelector('.agent-confirm-body');
  if (!body) return;
  const rest = body.scrollHeight - body.clientHeight - body.scrollTop;
  body.parentElement!.classList.toggle('goes-on', rest > 2);
}

function hear(event: AgentProgressEvent, task: Task): void {
  // After a reload, and when the page asks what runs, open cards come again.
  if (event.type === 'confirm_request' && !cards.some(({ request }) => request.confirmId === event.confirmId))
    keep(() => true, { request: event, task });
  if (event.type === 'confirm_timeout' || event.type === 'confirm_withdrawn')
    keep(({ request }) => request.confirmId !== event.confirmId);
}

function keep(stays: (card: Card) => boolean, ...added: Card[]): void {
  cards = [...cards.filter(stays), ...added];
  const isOther = cards[0] !== shown;
  const wasTyping = isTyping() && place().contains(document.activeElement);
  if (isOther) announce(cards[0]);
  draw();
  // What is still being typed there must not answer the next card.
  if (isOther && wasTyping) composer.box.focus();
}

function announce(card: Card | undefined): void {
  shown = card;
  leftOut.clear();
  isOldText = composer.text !== '';
  document.documentElement.toggleAttribute('data-agent-waits', card !== undefined);
  composer.showAction();
  // Nobody has seen it before the next picture, which a busy page may draw late. The timer runs after that.
  shownAt = Number.POSITIVE_INFINITY;
  const see = (): void => {
    if (shown === card) shownAt = performance.now();
  };
  requestAnimationFrame(() => setTimeout(see));
  if (!card) return;
  const isHigh = card.request.riskLevel === 'high';
  const text = card.request.askOptions
    ? '💬 Lorwen有问题要问你，请查看 Agent 对话区'
    : `⚠️ ${isHigh ? '高危操作需要确认' : '需要确认操作'}，请查看 Agent 对话区`;
  void showNotice(text, '', isInSight() ? undefined : () => Router.navigateTo('agent'));
  try {
    playTones([[isHigh ? 660 : 880, 0, 0.3, 0.15]]);
  } catch {
    // Without audio there is nothing to hear.
  }
}

async function answer({ request }: Card, given: Omit<AgentConfirmAnswer, 'confirmId'>): Promise<void> {
  const { confirmId } = request;
  const hadFocus = place().contains(document.activeElement);
  keep((card) => card.request !== request);
  if (hadFocus) {
    composer.box.focus();
    leftAt = performance.now();
  }
  const { grantSession } = given;
  const reply = await bridge!.ipc.invoke('agent-confirm-response', { ...given, confirmId }).catch(() => null);
  if (!reply?.success) showToast('这张卡片已经过期，回答没有生效', 'warning');
  // The grant answers the cards that it covers, and this one has its answer.
  else if (grantSession) await grants.set(grantSession, true, request.server);
}

/**
 * A press meant for the card before must not allow what can't be taken back. When it was pressed counts: a busy page hears of
 * it late.
 */
const isSettled = ({ timeStamp }: Event): boolean =>
  shown?.request.riskLevel !== 'high' || timeStamp - shownAt >= PRESS_MS;

function answerByKey(event: KeyboardEvent): void {
  const key = event.key.toLowerCase();
  if (!shown || shown.request.askOptions || (key !== 'y' && key !== 'n')) return;
  const hasModifier = event.ctrlKey || event.metaKey || event.altKey;
  if (hasModifier || event.repeat || isComposing(event) || isTyping() || isAnythingOpen()) return;
  if (!isInSight() || !isSettled(event)) return;
  event.preventDefault();
  void decide(shown, key === 'y');
}

/** A yes to none of them is a no. */
function decide(card: Card, isYes: boolean, more: Pick<AgentConfirmAnswer, 'grantSession'> = {}): Promise<void> {
  const count = 1 + (card.request.alike?.length ?? 0);
  if (!isYes || leftOut.size === count) return answer(card, { confirmed: false });
  return answer(card, { confirmed: true, ...more, ...(leftOut.size > 0 && { leftOut: [...leftOut] }) });
}

function draw(): void {
  // Each begins at its top, however far the last one was read.
  render(shown ? keyed(shown, cardView(shown)) : nothing, place());
  tellRest();
  offerKeys();
}

function cardView(card: Card): TemplateResult {
  const { askOptions } = card.request;
  return askOptions ? questionView(card, askOptions) : confirmView(card);
}

function badgeView({ task }: Card, label: string): TemplateResult {
  const name = tasks.badgeOf(task);
  return html`${name && html`<span class="agent-badge">${name}</span>`}<b class="agent-confirm-badge">${label}</b>`;
}

const button = (label: string, kind: string, act: () => unknown): TemplateResult =>
  html`<button class="btn btn-sm ${kind}" type="button" @click=${(event: Event) => isSettled(event) && act()}>${label}</button>`;

function confirmView(card: Card): TemplateResult {
  const view = confirmationOf(card.request, autonomyLevel(Store.load('agentConfig')), Store.load('cronJobs'));
  const { look, badge, calls, impact, sign, action, grant } = view;
  const [{ title, path }] = calls as [CallContent];
  const isSerious = look === 'high' || look === 'delete';
  return html`<section class="agent-confirm ${look}" role="alertdialog" aria-label=${`${title} ${path}`}>
    <header>${badgeView(card, badge)}<span class="hint agent-confirm-keys"><kbd>Y</kbd> ${action} <kbd>N</kbd> 取消</span></header>
    <div class="agent-confirm-body">
      ${calls.length > 1 ? listView(calls) : callView(calls[0]!)}
      ${view.warnings.length > 0 ? html`<div class="agent-confirm-warning"><b>⚠️ 这是高危操作</b><ul>${view.warnings.map((text) => html`<li>${text}</li>`)}</ul></div>` : nothing}
    </div>
    <p class="agent-confirm-rest">↓ 下面还有，请滚动看完</p>
    <footer>
      ${grant ? button(grant.label, 'btn-quiet', () => decide(card, true, { grantSession: grant.category })) : nothing}
      <span class="hint">${impact}</span>
      ${button('取消', '', () => decide(card, false))}
      ${button(`${sign} ${action}`, isSerious ? 'btn-danger' : 'btn-primary', () => decide(card, true))}
    </footer>
  </section>`;
}

const pathView = ({ path }: CallContent): TemplateResult | string => path && html`<code>${path}</code>`;

const callView = (call: CallContent): TemplateResult =>
  html`<h3>${call.title} ${pathView(call)}</h3><p>${call.description}</p>${previewView(call)}`;

/** Alike calls of one reply. */
function listView(calls: readonly CallContent[]): TemplateResult {
  const choose = (at: number, { target }: Event): void => {
    if ((target as HTMLInputElement).checked) leftOut.delete(at);
    else leftOut.add(at);
    draw();
  };
  const wanted = calls.length - leftOut.size;
  const [{ description }] = calls as [CallContent];
  const isShared = calls.every((call) => call.description === description);
  const rowOf = (call: CallContent, at: number): TemplateResult => html`<li>
    <label><input type="checkbox" checked @change=${(event: Event) => choose(at, event)} /> <b>${call.title} ${pathView(call)}</b></label>
    ${isShared ? nothing : html`<p>${call.description}</p>`} ${previewView(call)}
  </li>`;
  return html`<p>${isShared && description ? `${description}。` : ''}一共 ${calls.length} 项，不想做的取消勾选${wanted < calls.length ? `，现在选了 ${wanted} 项` : ''}</p>
    <ul class="agent-confirm-list">${calls.map(rowOf)}</ul>`;
}

function previewView({ preview, previewTitle }: CallContent): TemplateResult | typeof nothing {
  if (preview.length === 0) return nothing;
  const looks = { '+': 'added', '-': 'removed', ' ': '' };
  const lines = preview.map(({ sign, text }) => html`<span class=${looks[sign]}>${sign.trim()}${text}\n</span>`);
  return html`<p class="agent-confirm-label">${previewTitle}</p><pre tabindex="0">${lines}</pre>`;
}

function questionView(card: Card, askOptions: readonly unknown[]): TemplateResult {
  const { args, allowText, agentId } = card.request;
  const options = askOptions.map((option) => String(option ?? '').trim()).filter(Boolean);
  const question = visibleText(String(args.question ?? '')) || 'Lorwen想问你一个问题';
  const choose = (text: string): Promise<void> => answer(card, { confirmed: true, answer: text });
  // A plan may stand behind the question, as a list or a table.
  const [first, ...rest] = question.split('\n');
  const plan = rest.join('\n').trim();
  return html`<section class="agent-confirm ask" role="dialog" aria-label=${first}>
    <header>${badgeView(card, agentId ? '子任务 · 提问' : '提问')}<span class="hint">Lorwen在等你选择</span></header>
    <div class="agent-confirm-body"><h3>${first}</h3>${plan ? html`<div class="prose">${replyNodes(plan)}</div>` : nothing}<p>${card.request.takesWords ? '选一个，或者直接在下面写' : '选一个，Lorwen马上继续'}</p></div>
    <footer>
      ${options.slice(0, MAX_OPTIONS).map((option) => button(visibleText(option), '', () => choose(option)))}
      ${allowText ? fieldView(choose) : nothing}
      ${button('取消提问', 'btn-quiet', () => answer(card, { confirmed: false }))}
    </footer>
  </section>`;
}

function fieldView(choose: (text: string) => unknown): TemplateResult {
  const submit = (field: HTMLInputElement): void => {
    const text = field.value.trim().slice(0, ANSWER_LENGTH);
    if (text) choose(text);
    else field.focus();
  };
  const onKey = (event: KeyboardEvent): void => {
    event.stopPropagation();
    if (event.key !== 'Enter' || isComposing(event)) return;
    // It would go on as a line break in the box, which has the focus next.
    event.preventDefault();
    submit(event.target as HTMLInputElement);
  };
  return html`<span class="agent-confirm-field">
    <input class="input" maxlength=${ANSWER_LENGTH} placeholder="其他想法（输入后点提交）" aria-label="其他想法" @keydown=${onKey} />
    <button class="btn btn-sm" type="button" @click=${({ target }: Event) => submit((target as Element).previousElementSibling as HTMLInputElement)}>提交</button>
  </span>`;
}
