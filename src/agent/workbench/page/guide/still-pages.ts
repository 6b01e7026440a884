/*
 * Builds the four guide pages that have no demonstration of their own: a welcome, common mistakes,
 * a set of tools and a closing page. None of them has an enter, so a visit starts nothing; the
 * mistakes and the tools move when the user presses something. Those two keep their state in the
 * elements themselves, in aria-expanded and hidden, and change it for all cards or panels in one
 * pass.
 */
import { html, type TemplateResult } from 'lit-html';
import { setPressed } from '../../../../base/dom/page/elements';
import { bodyOf, type GuidePage, part } from './guide-page';
import type { Scene } from './scene';

const icon = (href: string): TemplateResult => html`<svg class="icon"><use href=${href}></use></svg>`;

const PARTS = [
  ['#i-message-circle', 'AI 对话'],
  ['#i-bot', 'Agent 执行'],
  ['#i-sparkles', '技能库'],
  ['#i-heart', '人生养成'],
  ['#i-trophy', '挑战成就'],
  ['#i-moon', '每日一省'],
] as const;

export const welcomePage = (): GuidePage => ({
  title: '欢迎来到Lorwen',
  lead: '我不只是一个会答话的助手，更想做陪你慢慢长大的伙伴。日子、想法和目标，都可以放心交给我。',
  body: bodyOf(html`<div class="guide-dust" aria-hidden="true">${[0, 1, 2, 3, 4, 5, 6, 7].map((at) => html`<i style=${`--at: ${at}`}></i>`)}</div>
    <div class="guide-tiles">
      ${PARTS.map(([href, label]) => html`<div class="card">${icon(href)}<strong>${label}</strong></div>`)}
    </div>
    <p class="guide-closing">花两分钟认识一下，我们就可以开始了。</p>`),
});

const MISTAKES = [
  ['配置不完整', 'Base URL、API Key 和 Model 三项都要填好，缺一项我都连不上。'],
  ['连接失败或超时', '先看看网络；再确认 API Key 复制完整、Base URL 没有拼错。'],
  ['模型名写错', '要填供应商给出的模型名，比如 DeepSeek 的 deepseek-flash。'],
] as const;

/**
 * The template names toggle before it is defined. That works because the handler runs only on a
 * press, when the constant has long been set.
 */
export function mistakesPage(show: Scene): GuidePage {
  const body = bodyOf(
    html`${MISTAKES.map(
      ([name, fix], index) => html`<div class="card guide-mistake">
      <button type="button" aria-expanded="false" @click=${() => toggle(index)}>
        <strong>${name}</strong>${icon('#i-chevron-down')}
      </button>
      <div class="guide-fix" inert><p>${fix}</p></div>
    </div>`,
    )}`,
  );
  /** At most one is open. */
  const toggle = (chosen: number): void => {
    // Goes over all cards, so opening one closes the other. With card 0 open, a press on card 2
    // closes 0, skips 1 and opens 2.
    for (const [index, card] of body.querySelectorAll<HTMLElement>('.guide-mistake').entries()) {
      const button = part(card, 'button');
      // Only the pressed card can open, and only if it was closed; pressing an open one therefore
      // closes it.
      const isOpen = index === chosen && button.getAttribute('aria-expanded') === 'false';
      // A card already in the wanted state is left alone, so its movement isn't played again.
      if (String(isOpen) === button.getAttribute('aria-expanded')) continue;
      button.setAttribute('aria-expanded', String(isOpen));
      const fix = part(card, '.guide-fix');
      // A closed answer only has no height. inert also keeps it from the focus and from screen
      // readers.
      fix.inert = !isOpen;
      const to = isOpen ? { height: 'auto', opacity: 1 } : { height: 0, opacity: 0 };
      show.play({ target: fix, to, duration: isOpen ? 0.35 : 0.3 });
    }
  };
  return { title: '最常见的三个配置错误', lead: '连不上也别急，点开卡片看看怎么办。', body };
}

/**
 * Splits the string into seven days; indexes 1 and 4, Tuesday and Friday, carry a note. Such a
 * template is only a description, so it can be kept here and rendered anew for each showing.
 */
const week = [...'一二三四五六日'].map(
  (day, index) =>
    html`<span>${day}${[1, 4].includes(index) ? html`<i>${index === 1 ? '周会' : '生日'}</i>` : ''}</span>`,
);

const TOOLS = [
  { name: '日历', text: '日程、心情和待办，一眼看完这个月', sample: html`<div class="guide-week">${week}</div>` },
  {
    name: '备忘录',
    text: '要做的事记下来，做完划掉就好',
    sample: html`<p class="done">☑ 回复客户邮件</p><p>☐ 准备周五的分享</p>`,
  },
  {
    name: '记账',
    text: '花了多少、剩下多少，心里有数',
    sample: html`<p>午餐<b class="out">-¥25.00</b></p><p>工资<b class="in">+¥8,000.00</b></p>`,
  },
  {
    name: '便利贴',
    text: '一闪而过的念头，随手贴在这里',
    sample: html`<div class="guide-notes"><i>买牛奶</i><i>想看的书</i><i>给妈妈打电话</i><i>周末去爬山</i></div>`,
  },
];

export function toolsPage(show: Scene): GuidePage {
  const body = bodyOf(html`<div class="segments">
      ${TOOLS.map(({ name }, index) => html`<button type="button" @click=${() => choose(index)}>${name}</button>`)}
    </div>
    ${TOOLS.map(
      ({ name, text, sample }) =>
        html`<div class="card guide-tool"><strong>${name}</strong><p class="hint">${text}</p>${sample}</div>`,
    )}`);
  // Finds just the tabs, as no sample contains a button. Tabs and panels come from the same list,
  // so equal indexes belong together.
  const tabs = body.querySelectorAll('button');
  const panels = body.querySelectorAll<HTMLElement>('.guide-tool');
  const choose = (chosen: number): void => {
    for (const [index, tab] of tabs.entries()) {
      setPressed(tab, index === chosen);
      // Exactly one panel stays visible, and it is shown before its movement starts.
      panels[index]!.hidden = index !== chosen;
    }
    show.play({ target: panels[chosen]!, from: { y: 15, opacity: 0 }, to: { y: 0, opacity: 1 }, duration: 0.35 });
  };
  // Sets the first state, without which all panels would show at once. It must follow the
  // constants above, which choose reads.
  choose(0);
  return { title: '效率工具四件套', lead: '每天都用得上的小工具，都在这里。', body };
}

const TIPS = [
  '优先选国内就能用的模型服务，比如 DeepSeek、通义千问',
  '不确定模型名时，去供应商的模型列表里查一下',
  '先从一句简单的指令开始',
  '每次写入数据前都会先弹出确认卡，不想要就点取消',
];

/**
 * The button runs the function handed in, so how the guide ends is left to the caller.
 */
export const readyPage = (finish: () => void): GuidePage => ({
  title: '准备好了',
  lead: '先去把 AI 配置填好，然后来跟我说第一句话吧。',
  body: bodyOf(
    html`<div class="guide-seal" aria-hidden="true">启程</div>
      <div class="card guide-tips"><strong>新手建议</strong><ul>${TIPS.map((tip) => html`<li>${tip}</li>`)}</ul></div>
      <button class="btn btn-primary" type="button" @click=${finish}>开始使用</button>`,
    'guide-ready',
  ),
});
