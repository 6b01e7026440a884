/*
 * Types example connection settings into three fields and imitates a connection test. Each visit
 * gets its own part of the guide's scene, which holds the typing and the test, and leaving the
 * page or entering it again stops that part. That way no timer of an earlier visit writes into a
 * field that has been emptied for a new one. Copying is the one real act: it puts the three
 * example lines on the clipboard.
 */
import { html } from 'lit-html';
import { copyText } from '../../../../base/dom/page/clipboard';
import { bodyOf, type GuidePage, part } from './guide-page';
import { Scene } from './scene';

const FIELDS = [
  ['Base URL', 'https://api.deepseek.com'],
  ['API Key', `sk-${'x'.repeat(16)}`],
  ['Model', 'deepseek-flash'],
] as const;

const POP = { duration: 0.3, ease: 'back.out(2)' };
/** Once copied, the button says so until the page is loaded again. */
let isCopied = false;

/** An example fills itself in. Nothing is asked for, and no setting changes. */
export class ConnectionPage implements GuidePage {
  readonly title = '三步完成 API 配置';
  readonly lead = '在「设置 → 模型连接」里填好这三项，就能开始聊天。';
  readonly body = bodyOf(
    html`<div class="card guide-form">
      ${FIELDS.map(
        ([label]) => html`<div class="guide-field">
          <span>${label}</span><output class="input"></output><span class="guide-check">✓</span>
        </div>`,
      )}
      <div class="guide-buttons">
        <button class="btn" type="button" @click=${() => this.test()}>测试连接</button>
        <button class="btn btn-quiet" type="button" @click=${() => this.copy()}>${isCopied ? '已复制' : '复制示例'}</button>
      </div>
    </div>`,
  );
  private readonly testing = part(this.body, 'button');
  private readonly copying = part(this.body, '.btn-quiet');
  /**
   * An empty scene to begin with, so enter and leave can stop it without asking whether a visit
   * took place.
   */
  private visit = new Scene();
  private isTested = false;

  constructor(private readonly show: Scene) {}

  enter(): void {
    this.visit.stop();
    // A part of the guide's scene, so it also ends when the whole guide is stopped.
    this.visit = this.show.part();
    this.isTested = false;
    // The timer that takes the look off belonged to the visit just stopped, so a colour left by it
    // has to be removed here.
    this.testing.classList.remove('passed', 'failed');
    // The fields start at 0, 450 and 900 ms, and a long text may still be typing when the next
    // begins.
    for (const [index, field] of this.body.querySelectorAll<HTMLElement>('.guide-field').entries())
      this.fill(field, FIELDS[index]![1], index * 450);
  }

  leave(): void {
    this.visit.stop();
  }

  private fill(field: HTMLElement, text: string, from: number): void {
    // Held for the callbacks below, which must stay with this visit even if the field is given a
    // newer one.
    const { visit } = this;
    const output = part(field, 'output');
    const check = part(field, '.guide-check');
    // A plain object whose length is animated; each update shows that many characters.
    const typed = { length: 0 };
    output.textContent = '';
    check.classList.remove('on');
    visit.after(from, () => {
      const onUpdate = (): void => {
        output.textContent = text.slice(0, Math.round(typed.length));
      };
      // 35 ms for each character: the 24 of the base URL take 0.84 s.
      const duration = text.length * 0.035;
      visit.play({ target: typed, to: { length: text.length }, duration, ease: 'none', onUpdate });
      visit.after(duration * 1000, () => {
        // Sets the whole text, whatever the last update of the movement showed.
        output.textContent = text;
        check.classList.add('on');
        visit.play({ target: check, from: { scale: 0.5 }, to: { scale: 1 }, ...POP });
      });
    });
  }

  /** The first press succeeds, each later one shows what a failure looks like. */
  private test(): void {
    const { testing, visit } = this;
    const look = this.isTested ? 'failed' : 'passed';
    this.isTested = true;
    visit.play({ target: testing, to: { scale: 0.95 }, duration: 0.1 }, { target: testing, to: { scale: 1 }, ...POP });
    testing.classList.remove('passed', 'failed');
    testing.classList.add(look);
    // Removes only the look of its own press, so the timer of a success leaves a failure shown
    // after it alone.
    visit.after(2000, () => testing.classList.remove(look));
  }

  private async copy(): Promise<void> {
    // Without a successful copy the button keeps its words.
    if (!(await copyText(FIELDS.map(([label, value]) => `${label}: ${value}`).join('\n')))) return;
    isCopied = true;
    this.copying.textContent = '已复制';
    this.show.play({ target: this.copying, from: { scale: 0.9 }, to: { scale: 1 }, ...POP });
  }
}
