import { byId, el } from '../../../../base/dom/page/elements';
import { modules } from '../../../../shell/modules/page/modules';
import type { AgentHistoryMessage } from '../../../../shell/store/shared/records';
import { messageElement, userText } from '../../../../shell/ui/page/conversation/message';
import { copyCodeOnClick } from '../../../../shell/ui/page/conversation/reply-nodes';
import { Transcript } from '../../../../shell/ui/page/conversation/transcript';
import { getWelcomePhrases, startWelcomeTypewriter } from '../../../../shell/ui/page/typewriter';
import { conversation } from '../conversations/conversation';
import { replyElement, typedReply } from './reply';
import { showSuggestions } from './suggestions';

/** So many messages there are after a moment of rest; the first picture has those that are seen. */
const ENOUGH = 30;
/** A line of text in the list: its characters, and its height in px. Rather too low: then one message more is drawn. */
const LINE = { length: 50, height: 24 };
/** So many messages and lines stay on the page, and so many are left when there are more. */
const MOST = 100;
const KEPT = 80;

type Shown = AgentHistoryMessage & { id: string };

export let transcript: Transcript<Shown>;

const withId = (message: AgentHistoryMessage): Shown => ({ ...message, id: String(message.timestamp) });

const draw = (message: Shown): HTMLElement[] => [
  message.role === 'assistant' ? replyElement(message.id, message) : plainMessage(message),
];

/** Pictures are shown as long as they are kept. */
function plainMessage(
  { id, role, content, displayContent, meta }: Shown,
  pictures = conversation.picturesOf(Number(id)).map(({ dataUrl }) => dataUrl),
): HTMLElement {
  if (role !== 'user') {
    // Reports of several lines stand in columns.
    const isReport = content.includes('\n');
    const mark = isReport ? el('span', { class: 'agent-report-mark' }, '· ') : '· ';
    return messageElement(isReport ? 'system report' : 'system', id, mark, content);
  }
  const images = pictures.map((src) => el('img', { src, alt: '附带图片' }));
  const count = images.length === 0 && meta?.imageCount;
  return messageElement(
    role,
    id,
    ...userText(displayContent ?? content),
    ...(images.length > 0 ? [el('div', { class: 'agent-pictures' }, ...images)] : []),
    ...(count ? [el('p', { class: 'hint' }, `[${count} 张附带图片]`)] : []),
  );
}

export function initTranscript(): void {
  const list = byId('agent-messages')!;
  const more = byId('agent-load-more')!;
  transcript = new Transcript(list, {
    entries: () => conversation.messages.map(withId),
    draw,
    welcome: showWelcome,
    onEarlier(count) {
      more.hidden = count === 0;
      more.textContent = `加载更早的 ${count} 条消息`;
    },
    wayBack: byId('agent-to-newest'),
  });
  more.addEventListener('click', () => transcript.addEarlier());
  copyCodeOnClick(list);
  leaveWithCards(list);
  conversation.onOpen.add(redraw);
  conversation.onMessage.add((message, pictures) => {
    const shown = withId(message);
    const isReply = message.role === 'assistant';
    transcript.append([isReply ? typedReply(shown.id, shown, list) : plainMessage(shown, [...pictures])]);
    if (message.role === 'user') transcript.newest.glide(true);
    transcript.newest.whenThere(foldOld);
  });
}

/** Whoever opens a card reads it: what comes in doesn't take them to the end until they close it there. */
function leaveWithCards(list: HTMLElement): void {
  list.addEventListener('click', ({ target }) => {
    const card = (target as Element).closest('summary')?.parentElement as HTMLDetailsElement | undefined;
    if (card?.open === false) transcript.newest.leave();
  });
  const onToggle = ({ target }: Event): unknown => !(target as HTMLDetailsElement).open && transcript.newest.comeBack();
  list.addEventListener('toggle', onToggle, { capture: true });
}

/** Shows the conversation as it is when it opens. */
export function redraw(): void {
  transcript.show(Math.min(ENOUGH, countSeen()));
  requestIdleCallback(() => transcript.addEarlier(ENOUGH - transcript.messages.length));
}

/** How many messages fill the list. */
function countSeen(): number {
  let room = transcript.list.clientHeight || window.innerHeight;
  let count = 0;
  for (const { content } of conversation.messages.toReversed()) {
    if (room <= 0) break;
    for (const line of content.split('\n')) room -= Math.ceil(line.length / LINE.length) * LINE.height;
    count++;
  }
  return count;
}

function showWelcome(on: boolean): void {
  const card = byId('agent-welcome')!;
  const isNew = on && card.hidden;
  card.hidden = !on;
  modules.LorwenAvatar?.showIn('agent-welcome-avatar', on);
  if (isNew) greet();
}

/** The title types itself; at each visit, as long as the conversation is empty. */
export function greet(): void {
  if (byId('agent-welcome')?.hidden) return;
  startWelcomeTypewriter(byId('agent-welcome-title'), getWelcomePhrases(), { holdDuration: 5000 });
  void showSuggestions();
}

/** A line that isn't stored. */
export function showLine(text: string): HTMLElement {
  const line = el('p', { class: 'agent-line' }, text);
  transcript.append([line]);
  return line;
}

function foldOld(): void {
  const all = [
    ...transcript.list.querySelectorAll<HTMLElement>(':scope > :is(.ai-message, .agent-line):not(.ai-folded)'),
  ];
  if (all.length > MOST) transcript.fold(all.slice(0, -KEPT));
}
