import { html, render } from 'lit-html';
import { el } from '../../../../base/dom/page/elements';
import { onEnter } from '../../../../base/dom/page/keys';
import { bodyOf, type GuidePage, part } from './guide-page';
import type { Scene } from './scene';

const ORDER = '记一笔午餐 25 元';
const ANSWER_MS = 1200;

/** A bill is noted by saying so, after a question. Nothing is recorded anywhere. */
export function chatPage(show: Scene): GuidePage {
  const body = bodyOf(
    html`<div class="card guide-chat">
      <header><strong>Lorwen</strong><span class="tag success">在线</span></header>
      <div class="guide-messages" role="log"></div>
      <div class="guide-input">
        <input class="input" placeholder="输入消息..." aria-label="消息" autocomplete="off" />
        <button class="btn btn-primary" type="button" @click=${() => send()}>发送</button>
      </div>
    </div>`,
  );
  const list = part(body, '.guide-messages');
  const input = part<HTMLInputElement>(body, 'input');
  const dots = el('p', { class: 'guide-dots', 'aria-label': '正在输入' }, el('i'), el('i'), el('i'));
  let isPlayed = false;

  const add = (element: HTMLElement): void => {
    list.append(element);
    show.play({
      target: element,
      duration: 0.4,
      ease: 'back.out(1.5)',
      from: { scale: 0.95, y: 15, opacity: 0 },
      to: { scale: 1, y: 0, opacity: 1 },
    });
    list.scrollTop = list.scrollHeight;
  };
  const say = (text: string, isUser = false): void => {
    dots.remove();
    add(el('p', { class: isUser ? 'user' : '' }, text));
  };
  const think = (): void => {
    list.append(dots);
    list.scrollTop = list.scrollHeight;
  };

  const ask = (): void => {
    const card = el('div', { class: 'guide-question' });
    const agree = (): void => {
      part(card, '.guide-buttons').replaceWith(el('small', {}, '已写入记账本'));
      say('已记录成功。本月餐饮支出共 ¥328.00。');
      input.focus();
    };
    const refuse = (): void => {
      part(card, '.guide-buttons').inert = true;
      input.focus();
      show.play({ target: card, to: { opacity: 0, height: 0, padding: 0 }, duration: 0.3 });
      show.after(300, () => {
        card.remove();
        say('已取消，没有写入任何数据。');
      });
    };
    render(
      html`<strong>确认写入</strong><span>支出：午餐 -¥25.00</span><span>分类：餐饮</span>
        <div class="guide-buttons">
          <button class="btn btn-sm btn-primary" type="button" @click=${agree}>确认写入</button>
          <button class="btn btn-sm" type="button" @click=${refuse}>取消</button>
        </div>`,
      card,
    );
    add(card);
  };

  const send = (): void => {
    const text = input.value.trim();
    if (!text) return;
    input.value = '';
    say(text, true);
    think();
    show.after(ANSWER_MS, () => say('我收到了你的消息。在真实客户端中，我会解析你的意图并请求确认后再执行。'));
  };
  onEnter(input, send);

  return {
    title: 'AI 助手：说话就能操作',
    lead: '像发消息一样告诉我，写进数据之前，我都会先问你一声。',
    body,
    enter() {
      if (isPlayed) return;
      isPlayed = true;
      input.value = ORDER;
      say('你好，我是Lorwen。有什么可以帮你的？');
      show.after(600, () => say(ORDER, true));
      show.after(1200, think);
      show.after(2400, () => say('好的，我帮你记录一笔支出：午餐 25 元。请确认是否写入记账本。'));
      show.after(3200, ask);
    },
  };
}
