/*
 * Shows a sample conversation in which a bill is noted after a question. The first visit plays it
 * from timers on the given scene; after that the user can send messages, which all get the same
 * answer. Every message passes through say, which takes away the typing dots, and add, which
 * appends, animates and scrolls. The question card has its own two ends, agree and refuse, and
 * both come back to say.
 */
import { html, render } from 'lit-html';
import { el } from '../../../../base/dom/page/elements';
import { onEnter } from '../../../../base/dom/page/keys';
import { bodyOf, type GuidePage, part } from './guide-page';
import type { Scene } from './scene';

const ORDER = '记一笔午餐 25 元';
const ANSWER_MS = 1200;

/** A bill is noted by saying so, after a question. Nothing is recorded anywhere. */
export class ChatPage implements GuidePage {
  readonly title = 'AI 助手：说话就能操作';
  readonly lead = '像发消息一样告诉我，写进数据之前，我都会先问你一声。';
  readonly body = bodyOf(
    html`<div class="card guide-chat">
      <header><strong>Lorwen</strong><span class="tag success">在线</span></header>
      <div class="guide-messages" role="log"></div>
      <div class="guide-input">
        <input class="input" placeholder="输入消息..." aria-label="消息" autocomplete="off" />
        <button class="btn btn-primary" type="button" @click=${() => this.send()}>发送</button>
      </div>
    </div>`,
  );
  private readonly list = part(this.body, '.guide-messages');
  private readonly input = part<HTMLInputElement>(this.body, 'input');
  /**
   * One element for the whole page: appending it again moves it to the end, so there are never two
   * sets of dots.
   */
  private readonly dots = el('p', { class: 'guide-dots', 'aria-label': '正在输入' }, el('i'), el('i'), el('i'));
  private isPlayed = false;

  constructor(private readonly show: Scene) {
    onEnter(this.input, () => this.send());
  }

  enter(): void {
    // Later visits in the same showing keep the conversation as it stands. A new showing builds a
    // new page and plays it again.
    if (this.isPlayed) return;
    this.isPlayed = true;
    // The order also stays in the input, ready for the user to send it.
    this.input.value = ORDER;
    this.say('你好，我是Lorwen。有什么可以帮你的？');
    this.show.after(600, () => this.say(ORDER, true));
    // The dots show from 1200 to 2400 ms, when the next say removes them; the question follows at
    // 3200.
    this.show.after(1200, () => this.think());
    this.show.after(2400, () => this.say('好的，我帮你记录一笔支出：午餐 25 元。请确认是否写入记账本。'));
    this.show.after(3200, () => this.ask());
  }

  private send(): void {
    const text = this.input.value.trim();
    // Blank input sends nothing, not even the dots.
    if (!text) return;
    this.input.value = '';
    this.say(text, true);
    this.think();
    const answer = '我收到了你的消息。在真实客户端中，我会解析你的意图并请求确认后再执行。';
    this.show.after(ANSWER_MS, () => this.say(answer));
  }

  private say(text: string, isUser = false): void {
    this.dots.remove();
    this.add(el('p', { class: isUser ? 'user' : '' }, text));
  }

  private think(): void {
    this.list.append(this.dots);
    // Scrolled after the append, as the height only then includes the new element.
    this.list.scrollTop = this.list.scrollHeight;
  }

  private add(element: HTMLElement): void {
    this.list.append(element);
    this.show.play({
      target: element,
      duration: 0.4,
      ease: 'back.out(1.5)',
      from: { scale: 0.95, y: 15, opacity: 0 },
      to: { scale: 1, y: 0, opacity: 1 },
    });
    this.list.scrollTop = this.list.scrollHeight;
  }

  private ask(): void {
    // Made before its content, because the handlers of both buttons need the card itself.
    const card = el('div', { class: 'guide-question' });
    render(
      html`<strong>确认写入</strong><span>支出：午餐 -¥25.00</span><span>分类：餐饮</span>
        <div class="guide-buttons">
          <button class="btn btn-sm btn-primary" type="button" @click=${() => this.agree(card)}>确认写入</button>
          <button class="btn btn-sm" type="button" @click=${() => this.refuse(card)}>取消</button>
        </div>`,
      card,
    );
    this.add(card);
  }

  private agree(card: HTMLElement): void {
    // Replacing the buttons means that the question can't be answered twice.
    part(card, '.guide-buttons').replaceWith(el('small', {}, '已写入记账本'));
    this.say('已记录成功。本月餐饮支出共 ¥328.00。');
    this.input.focus();
  }

  private refuse(card: HTMLElement): void {
    // The card stays in place for another 300 ms while it shrinks, and must not take a second
    // press in that time.
    part(card, '.guide-buttons').inert = true;
    this.input.focus();
    this.show.play({ target: card, to: { opacity: 0, height: 0, padding: 0 }, duration: 0.3 });
    // As long as the movement of 0.3 s, so the card is removed once it has collapsed.
    this.show.after(300, () => {
      card.remove();
      this.say('已取消，没有写入任何数据。');
    });
  }
}
