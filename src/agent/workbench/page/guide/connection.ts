import { html } from 'lit-html';
import { copyText } from '../../../../base/dom/page/clipboard';
import { bodyOf, type GuidePage, part } from './guide-page';
import type { Scene } from './scene';

const FIELDS = [
  ['Base URL', 'https://api.deepseek.com'],
  ['API Key', `sk-${'x'.repeat(16)}`],
  ['Model', 'deepseek-v4-flash'],
] as const;

const POP = { duration: 0.3, ease: 'back.out(2)' };
/** Once copied, the button says so until the page is loaded again. */
let isCopied = false;

/** An example fills itself in. Nothing is asked for, and no setting changes. */
export function connectionPage(show: Scene): GuidePage {
  const body = bodyOf(
    html`<div class="card guide-form">
      ${FIELDS.map(
        ([label]) => html`<div class="guide-field">
          <span>${label}</span><output class="input"></output><span class="guide-check">✓</span>
        </div>`,
      )}
      <div class="guide-buttons">
        <button class="btn" type="button" @click=${() => test()}>测试连接</button>
        <button class="btn btn-quiet" type="button" @click=${() => copy()}>${isCopied ? '已复制' : '复制示例'}</button>
      </div>
    </div>`,
  );
  const [testing, copying] = body.querySelectorAll('button');
  let visit: Scene | undefined;
  let isTested = false;

  const typeField = (field: Element, text: string, from: number): void => {
    const output = field.querySelector('output')!;
    const check = field.querySelector('.guide-check')!;
    const typed = { length: 0 };
    visit!.after(from, () => {
      const onUpdate = (): void => {
        output.textContent = text.slice(0, Math.round(typed.length));
      };
      const duration = text.length * 0.035;
      visit!.play({ target: typed, to: { length: text.length }, duration, ease: 'none', onUpdate });
      visit!.after(duration * 1000, () => {
        output.textContent = text;
        check.classList.add('on');
        visit!.play({ target: check, from: { scale: 0.5 }, to: { scale: 1 }, ...POP });
      });
    });
  };

  /** The first press succeeds, each later one shows what a failure looks like. */
  const test = (): void => {
    const look = isTested ? 'failed' : 'passed';
    isTested = true;
    visit!.play(
      { target: testing!, to: { scale: 0.95 }, duration: 0.1 },
      { target: testing!, to: { scale: 1 }, ...POP },
    );
    testing!.classList.remove('passed', 'failed');
    testing!.classList.add(look);
    visit!.after(2000, () => testing!.classList.remove(look));
  };

  const copy = async (): Promise<void> => {
    if (!(await copyText(FIELDS.map(([label, value]) => `${label}: ${value}`).join('\n')))) return;
    isCopied = true;
    copying!.textContent = '已复制';
    show.play({ target: copying!, from: { scale: 0.9 }, to: { scale: 1 }, ...POP });
  };

  return {
    title: '三步完成 API 配置',
    lead: '在「设置 → 模型连接」里填好这三项，就能开始聊天。',
    body,
    enter() {
      visit?.stop();
      visit = show.part();
      isTested = false;
      testing!.classList.remove('passed', 'failed');
      for (const [index, field] of body.querySelectorAll('.guide-field').entries()) {
        part(field as HTMLElement, 'output').textContent = '';
        part(field as HTMLElement, '.guide-check').classList.remove('on');
        typeField(field, FIELDS[index]![1], index * 450);
      }
    },
    leave: () => visit?.stop(),
  };
}
