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
const LINE_TAKES_MS = 550;
const RESULT_AT_MS = 4600;

/** The agent at work, from the task to its report. */
export function agentTaskPage(show: Scene): GuidePage {
  const body = bodyOf(
    html`<div class="card guide-task">
      <header>
        <span class="guide-face">L</span><strong>Lorwen Agent</strong><span class="tag guide-state">就绪</span>
      </header>
      <p class="guide-order">任务：把本周的会议纪要整理成 README.md</p>
      <ol class="guide-log"></ol>
      <p class="guide-result">已完成：读取了 3 个会议文件，生成了 README.md，共 5 个章节。</p>
      <div class="guide-buttons">
        <button class="btn btn-primary" type="button" @click=${() => run()}>运行示例任务</button>
        <button class="btn" type="button" hidden @click=${() => reset()}>重置</button>
      </div>
    </div>`,
  );
  const log = part(body, '.guide-log');
  const result = part(body, '.guide-result');
  const state = part(body, '.guide-state');
  const [running, resetting] = body.querySelectorAll('button');
  let isRunning = false;

  const clear = (status: string): void => {
    log.replaceChildren();
    result.style.opacity = '0';
    state.textContent = status;
  };

  const addLine = (text: string, isLast: boolean): void => {
    const line = el('li', { class: isLast ? 'done' : '' }, text);
    log.append(line);
    show.play({ target: line, from: { x: -20, opacity: 0 }, to: { x: 0, opacity: 1 }, duration: 0.35 });
    if (!isLast) show.after(LINE_TAKES_MS, () => line.classList.add('done'));
  };

  const finish = (): void => {
    isRunning = false;
    state.textContent = '已完成';
    running!.textContent = '再次运行';
    running!.hidden = false;
    resetting!.hidden = false;
    show.play({ target: result, from: { y: 10, opacity: 0 }, to: { y: 0, opacity: 1 }, duration: 0.5 });
  };

  const run = (): void => {
    if (isRunning) return;
    isRunning = true;
    clear('执行中...');
    running!.hidden = true;
    resetting!.hidden = true;
    for (const [index, [at, text]] of LOG.entries()) show.after(at, () => addLine(text, index === LOG.length - 1));
    show.after(RESULT_AT_MS, finish);
  };

  const reset = (): void => {
    clear('就绪');
    running!.textContent = '运行示例任务';
    resetting!.hidden = true;
    running!.focus();
  };

  clear('就绪');
  return {
    title: 'Agent 能替你执行任务',
    lead: '说清楚想要什么，我会自己分析、动手，做完再向你汇报。',
    body,
    enter: run,
  };
}
