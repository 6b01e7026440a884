// A page with a conversation that isn't the chat's: hundreds of messages, cards between them, pictures beside the text.
import { html } from 'lit-html';
import { el } from '../../src/base/dom/page/elements';
import { Store } from '../../src/shell/store/page/store';
import { suggestText } from '../../src/shell/ui/page/conversation/box-text';
import { Composer } from '../../src/shell/ui/page/conversation/composer';
import { messageElement } from '../../src/shell/ui/page/conversation/message';
import { PendingList } from '../../src/shell/ui/page/conversation/pending-list';
import { Quotes, withQuotes } from '../../src/shell/ui/page/conversation/quotes';
import { replyNodes } from '../../src/shell/ui/page/conversation/reply-nodes';
import { Transcript } from '../../src/shell/ui/page/conversation/transcript';

const REPLY = `先说结论：**可以**。\n\n${'```ts\nconst a = 1;\n```\n\n| 名称 | 价格 |\n| --- | ---: |\n| 茶 | 12 |\n\n'.repeat(3)}`;
/**
 * Even ids are the user's messages, odd ones the replies; `draw` tells them apart by the same
 * rule.
 */
const entries = Array.from({ length: 300 }, (_, i) => ({ id: String(i), content: i % 2 ? REPLY : `第 ${i} 件事` }));

const more = el('button', { id: 'more', type: 'button' });
const welcome = el('p', { id: 'welcome' }, '你好');
const list = el('div', { id: 'list', class: 'ai-messages' }, more, welcome);
const wayBack = el('button', { id: 'way-back', class: 'ai-to-newest', hidden: true }, '↓');
const bar = (id: string): HTMLElement => el('div', { id, class: 'ai-pending', hidden: true });
/**
 * All bars start hidden.
 */
const bars = { remarks: bar('remarks'), quotes: bar('quotes'), pictures: bar('pictures') };
const box = el('textarea', { id: 'box', rows: 1 });
const button = el('button', { id: 'send', class: 'btn ai-send' });
document.body.replaceChildren(
  el(
    'main',
    { class: 'ai-conversation module', style: 'height: 700px' },
    el('div', { class: 'ai-transcript' }, list, wayBack),
    el('div', { class: 'ai-composer' }, ...Object.values(bars), el('div', { class: 'ai-input-box' }, box, button)),
  ),
);

const transcript = new Transcript(list, {
  entries: () => entries,
  draw: ({ id, content }) => [messageElement(Number(id) % 2 ? 'assistant' : 'user', id, replyNodes(content))],
  welcome(on) {
    welcome.hidden = !on;
  },
  // Called with the number of messages not yet drawn; at 0 the button goes.
  onEarlier(count) {
    more.hidden = count === 0;
    more.textContent = `加载更早的 ${count} 条消息`;
  },
  wayBack,
});
more.addEventListener('click', () => transcript.addEarlier());

const quotes = new Quotes(bars.quotes, box);
const pictures = new PendingList<string>(bars.pictures, {
  box,
  removal: '移除这张图片',
  // Counted from 1 for the reader: the picture at index 0 is labelled 01.
  draw: (src, index) => html`<img src=${src} alt="" />0${index + 1}`,
});
const sent: string[] = [];
/**
 * Shared with the tests through the window. They set `running` and `menu` here, and the composer's
 * callbacks read them anew at each call, so the object must be changed in place and not replaced.
 */
const page = { transcript, list, el, quotes, pictures, sent, running: false, menu: false, suggestText, Store };
const composer = new Composer(box, {
  button,
  remarksBar: bars.remarks,
  draft: 'agentInputDraft',
  placeholders: ['交给我'],
  action: () =>
    page.running ? { label: '停止', title: '停止当前任务', stops: true } : { label: '发送', title: '发送' },
  // While a task runs, the text becomes a remark, and quotes and pictures stay where they are.
  // Otherwise both are taken and the message is noted in `sent`, with the number of its pictures
  // at the end: a text with two pictures ends in " 2". The box is emptied last, as both branches
  // still read the text.
  act() {
    if (page.running) composer.remarks.add(composer.text);
    else sent.push(`${withQuotes(composer.text, quotes.take())} ${pictures.take().length}`);
    box.value = '';
  },
  // True only for Enter or Escape while the menu is open. That key also closes the menu, so a
  // second Enter gives false.
  onKey({ key }) {
    const isForMenu = page.menu && (key === 'Enter' || key === 'Escape');
    if (isForMenu) page.menu = false;
    return isForMenu;
  },
});
composer.showAction();

export type ConversationPage = typeof page & { composer: Composer };
// `Object.assign` gives back `page` itself, not a copy, so what a test sets on `conversation` is
// what the callbacks above see.
Object.assign(window, { conversation: Object.assign(page, { composer }) });
