/*
 * Draws the panel with the figures and tool states of the agent's tasks. Events and changes of the
 * running tasks ask for a drawing through `drawSoon`, while opening or closing the panel draws at
 * once. Each drawing reads the `stats` of the tasks anew and decides whether the one-second clock
 * goes on, so the clock is the only state kept here.
 */
import { html, nothing, render, type TemplateResult } from 'lit-html';
import { byId, onClick } from '../../../../base/dom/page/elements';
import { oncePerFrame } from '../../../../base/dom/page/once-per-frame';
import type { AgentTaskStats } from '../../../../shell/bridge/shared/types';
import { toolLabel } from '../../../tools/shared/tool-card';
import { formatTime } from '../../shared/durations';
import { tasks } from './running-tasks';
import type { Task } from './task';

const STATUS = { idle: '空闲', running: '运行中', complete: '完成', error: '出错', cancelled: '已取消' };
const TOOL_STATE = { idle: '空闲', running: '运行中', done: '完成', error: '出错' };
const CACHE_HINT = '缓存命中 token 已包含在「入」中；供应商后台单列并按折扣价计费，此行为对账参考';

let clock: ReturnType<typeof setInterval> | undefined;
const drawSoon = oncePerFrame(draw);

const panel = (): HTMLElement => byId('agent-status-panel')!;

export function initStatusPanel(): void {
  onClick('agent-status-panel-close', toggleStatusPanel);
  tasks.onEvent.add(drawSoon);
  tasks.onChange.add(drawSoon);
}

export function toggleStatusPanel(): void {
  panel().toggleAttribute('hidden');
  draw();
}

function draw(): void {
  const isShown = !panel().hidden;
  const ticks = isShown && tasks.isRunning;
  // The clock ticks only while the panel is open and a task works, so that the running time moves
  // on between events. `??` in the next line keeps an interval that already ticks; without it each
  // drawing would start one more.
  if (!ticks) clearInterval(clock);
  clock = ticks ? (clock ?? setInterval(drawSoon, 1000)) : undefined;
  if (!isShown) return;
  // Once nobody waits for a task any more, the latest one stays readable. Before the first task
  // there is none, and the hint appears.
  const shown = tasks.isRunning ? tasks.working : tasks.latest ? [tasks.latest] : [];
  const content = shown.length > 0 ? shown.map(taskView) : html`<p class="hint">暂无运行数据</p>`;
  render(content, byId('agent-status-panel-body')!);
}

const taskView = (task: Task): TemplateResult => html`
  <section>
    <h3>${badge(task)}会话统计</h3>
    <dl class="agent-stats">
      ${linesOf(task.stats).map(([name, value, hint]) => html`<dt title=${hint ?? nothing}>${name}</dt><dd>${value}</dd>`)}
    </dl>
  </section>
  <section>
    <h3>${badge(task)}工具状态</h3>
    ${toolsView(task.stats)}
  </section>
`;

function badge(task: Task): TemplateResult | typeof nothing {
  const name = tasks.badgeOf(task);
  return name ? html`<span class="agent-badge">${name}</span>` : nothing;
}

type Line = readonly [name: string, value: string, hint?: string];

function linesOf(stats: AgentTaskStats): Line[] {
  const { status, totalCalls, successCalls, errorCalls, currentTurn, maxTurns, startedAt } = stats;
  // A task that hasn't completed is measured up to now: begun at 10000 and drawn at 75000, it
  // gives `formatTime` 65000. A missing start passes through `&&`, and its line is dropped below.
  const took = startedAt && formatTime((stats.completedAt ?? Date.now()) - startedAt);
  const lines: (Line | false | null | 0)[] = [
    ['当前状态', STATUS[status] ?? STATUS.idle],
    ['工具调用', `${totalCalls} 次（成功 ${successCalls} / 失败 ${errorCalls}）`],
    ['子 Agent', `${stats.subAgents}（已完成 ${stats.subAgentsCompleted}）`],
    ['记忆匹配', `${stats.memoryLoaded} 条`],
    currentTurn > 0 && ['当前轮次', maxTurns ? `${currentTurn}/${maxTurns}` : `${currentTurn}`],
    !!took && ['运行时长', took],
    ...tokenLines(stats),
  ];
  return lines.filter((line) => !!line);
}

function tokenLines({ tokenUsage: own, subAgentTokens: others }: AgentTaskStats): (Line | false)[] {
  if (!own) return [];
  // What sub-agents used is counted apart and added here: 900 of its own and 300 of theirs show as
  // 1200, with +300 in a line below. Cache and context come from the task's own figures alone.
  const [total, prompt, completion] = (['total', 'prompt', 'completion'] as const).map(
    (name) => own[name] + others[name],
  );
  return [
    ['Token 消耗', `${total}（入 ${prompt} / 出 ${completion}）`],
    others.total > 0 && ['含子代理', `+${others.total}`],
    own.cachedTokens > 0 && ['缓存命中', `${own.cachedTokens}（折扣计费）`, CACHE_HINT],
    own.contextPct > 0 && ['上下文用量', `${own.contextPct}%`],
  ];
}

function toolsView({ toolStates }: AgentTaskStats): TemplateResult | TemplateResult[] {
  // The tool that changed last stands first. `Object.entries` gives a new array, so sorting leaves
  // the stats as they are.
  const rows = Object.entries(toolStates).sort(([, a], [, b]) => b.updatedAt - a.updatedAt);
  if (rows.length === 0) return html`<p class="hint">暂无工具调用记录</p>`;
  return rows.map(
    ([tool, { state, detail, elapsed }]) => html`<div class="agent-tool-state ${state}">
      <i></i><span>${toolLabel(tool)}</span>${elapsed > 0 ? html`<time>${formatTime(elapsed)}</time>` : nothing}
      <small title=${detail}>${detail || TOOL_STATE[state]}</small>
    </div>`,
  );
}
