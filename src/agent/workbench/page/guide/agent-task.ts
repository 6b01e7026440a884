/*
 * Plays a scripted run of a task in the guide: log lines appear at fixed times, then a result.
 * Nothing is executed; enter only sets timers on the scene it was given, so stopping that scene
 * ends the run. Both a visit and the run button call enter, and isRunning keeps two runs from
 * mixing. finish frees the page for another run, and reset takes it back to its first look.
 */
import { html } from 'lit-html';
import { el } from '../../../../base/dom/page/elements';
import { bodyOf, type GuidePage, part } from './guide-page';
import type { Scene } from './scene';

/** ms after the start. The last one comes as it is done. */
const LOG = [
  [500, '分析任务：整理本周会议纪要'],
  [1200, '调用 FileListTool 列出文件'],
  [1900, '读取 meeting-07-14.md'],
  [2500, '读取 meeting-07-15.md'],
  [3300, '调用 FileWriteTool 生成 README.md'],
  [4200, '完成，准备汇报'],
] as const;
/**
 * Shorter than the smallest gap in LOG, 600 ms from 1900 to 2500, so a line is marked done before
 * the next one appears.
 */
const LINE_TAKES_MS = 550;
/**
 * 400 ms after the last line, which comes at 4200.
 */
const RESULT_AT_MS = 4600;

/** The agent at work, from the task to its report. */
export class AgentTaskPage implements GuidePage {
  readonly title = 'Agent 能替你执行任务';
  readonly lead = '说清楚想要什么，我会自己分析、动手，做完再向你汇报。';
  readonly body = bodyOf(
    html`<div class="card guide-task">
      <header>
        <span class="guide-face">L</span><strong>Lorwen Agent</strong><span class="tag guide-state">就绪</span>
      </header>
      <p class="guide-order">任务：把本周的会议纪要整理成 README.md</p>
      <ol class="guide-log"></ol>
      <p class="guide-result">已完成：读取了 3 个会议文件，生成了 README.md，共 5 个章节。</p>
      <div class="guide-buttons">
        <button class="btn btn-primary" type="button" @click=${() => this.enter()}>运行示例任务</button>
        <button class="btn guide-reset" type="button" hidden @click=${() => this.reset()}>重置</button>
      </div>
    </div>`,
  );
  /**
   * These lookups read body, so they must stay below it: fields are initialised in the order they
   * are written.
   */
  private readonly log = part(this.body, '.guide-log');
  private readonly result = part(this.body, '.guide-result');
  private readonly state = part(this.body, '.guide-state');
  private readonly running = part(this.body, '.btn-primary');
  private readonly resetting = part(this.body, '.guide-reset');
  private isRunning = false;

  constructor(private readonly show: Scene) {
    this.clear('就绪');
  }

  enter(): void {
    // Coming back to the page in the middle of a run leaves that run going instead of starting a
    // second set of timers.
    if (this.isRunning) return;
    this.isRunning = true;
    this.clear('执行中...');
    this.running.hidden = true;
    this.resetting.hidden = true;
    // All lines are scheduled at once, each counted from the start and not from the line before.
    for (const [index, [at, text]] of LOG.entries())
      this.show.after(at, () => this.addLine(text, index === LOG.length - 1));
    this.show.after(RESULT_AT_MS, () => this.finish());
  }

  private clear(state: string): void {
    this.log.replaceChildren();
    // Only made transparent, so the result keeps its space and the card doesn't jump when finish
    // fades it in.
    this.result.style.opacity = '0';
    this.state.textContent = state;
  }

  private addLine(text: string, isLast: boolean): void {
    const line = el('li', { class: isLast ? 'done' : '' }, text);
    this.log.append(line);
    this.show.play({ target: line, from: { x: -20, opacity: 0 }, to: { x: 0, opacity: 1 }, duration: 0.35 });
    if (!isLast) this.show.after(LINE_TAKES_MS, () => line.classList.add('done'));
  }

  private finish(): void {
    this.isRunning = false;
    this.state.textContent = '已完成';
    this.running.textContent = '再次运行';
    this.running.hidden = false;
    this.resetting.hidden = false;
    this.show.play({ target: this.result, from: { y: 10, opacity: 0 }, to: { y: 0, opacity: 1 }, duration: 0.5 });
  }

  private reset(): void {
    this.clear('就绪');
    this.running.textContent = '运行示例任务';
    this.resetting.hidden = true;
    // The reset button that was just pressed is now hidden, so the focus moves to the one that
    // remains.
    this.running.focus();
  }
}
