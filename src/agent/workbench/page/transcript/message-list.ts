import { byId, el } from '../../../../base/dom/page/elements';
import type { AgentHistoryMessage } from '../../../../shell/store/shared/records';
import { messageElement, userText } from '../../../../shell/ui/page/conversation/message';
import { copyCodeOnClick, replyNodes } from '../../../../shell/ui/page/conversation/reply-nodes';
import { Transcript } from '../../../../shell/ui/page/conversation/transcript';
import { conversation } from '../conversations/conversation';

const FIRST = 30;

type Shown = AgentHistoryMessage & { id: string };

export let transcript: Transcript<Shown>;

const withId = (message: AgentHistoryMessage): Shown => ({ ...message, id: String(message.timestamp) });

function draw({ id, role, content, displayContent }: Shown): HTMLElement[] {
  if (role === 'assistant') return [messageElement(role, id, replyNodes(content))];
  return [messageElement(role, id, ...(role === 'user' ? userText(displayContent ?? content) : [content]))];
}

export function initTranscript(): void {
  const list = byId('agent-messages')!;
  const more = byId('agent-load-more')!;
  const welcome = byId('agent-welcome')!;
  transcript = new Transcript(list, {
    entries: () => conversation.messages.map(withId),
    draw,
    welcome(on) {
      welcome.hidden = !on;
    },
    onEarlier(count) {
      more.hidden = count === 0;
      more.textContent = `加载更早的 ${count} 条消息`;
    },
    wayBack: byId('agent-to-newest'),
  });
  more.addEventListener('click', () => transcript.addEarlier());
  copyCodeOnClick(list);
  conversation.onOpen.add(() => transcript.show(FIRST));
  conversation.onMessage.add((message) => {
    transcript.append(draw(withId(message)));
    if (message.role === 'user') transcript.newest.glide(true);
  });
}

/** A line that isn't stored. */
export function showLine(text: string): void {
  transcript.append([el('p', { class: 'agent-line' }, text)]);
}
