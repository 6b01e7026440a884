/*
 * Draws the navbar's timer button and the panel that opens from it, with either the timer or the
 * running rest. It keeps no time itself: timer and rest report changes, draw reads their state
 * anew, and the buttons call back into them. The button is redrawn on each change, the panel only
 * while it is open. The bars of the last seven days are also offered to other pages.
 */
import { html, render, type TemplateResult } from 'lit-html';
import { WEEKDAYS } from '../../../base/data/shared/dates';
import { dayName } from '../../../base/data/shared/day-names';
import type { Dispose } from '../../../base/data/shared/disposers';
import { twoDigits } from '../../../base/data/shared/numbers';
import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { watchPopup } from '../../../shell/ui/page/popups';
import type { PomodoroStats } from '../shared/focus-stats';
import { choose, focusSoFar, isPaused, onTimerChange, pause, reset, resume, start, timer } from './pomodoro-timer';
import { cancelRest, hasRain, isResting, onRestChange, restState, toggleRain } from './rest';

const LENGTHS = [1, 15, 25, 45, 60];
const RING_RADIUS = 52;
/**
 * The circumference, used as the dash length: one dash then covers the whole ring, and the offset
 * hides a part of it.
 */
const RING_LENGTH = 2 * Math.PI * RING_RADIUS;
const BAR_HEIGHT = 44;
const GAP = 8;

/**
 * Minutes aren't carried over into hours: 90 seconds give 01 and 30, 3600 give 60 and 00.
 */
const clock = (seconds: number): [minutes: string, seconds: string] => [
  twoDigits(Math.floor(seconds / 60)),
  twoDigits(seconds % 60),
];

/** What the timer shows: the time left, or the length of the next round. */
const shownSeconds = (): number => timer.remaining || timer.selectedMinutes * 60;

export function bindPomodoroPanel(): void {
  const button = byId('navbar-pomodoro-btn');
  const panel = byId('pomodoro-panel');
  if (!button || !panel) return;
  const isOpen = (): boolean => panel.classList.contains('show');
  // Ends the watch over the open panel; undefined while it is closed.
  let forget: Dispose | undefined;
  const draw = (): void => {
    drawButton(button);
    if (!isOpen()) return;
    // Asked before drawing, since removing the focused button also moves the focus out of the
    // panel.
    const isInside = panel.contains(document.activeElement);
    render(isResting() ? restCard() : timerCard(), panel);
    // The button that ends the rest goes with it.
    if (isInside && !panel.contains(document.activeElement)) panel.querySelector<HTMLElement>('.btn')?.focus();
  };
  const toggle = (open: boolean): void => {
    // The old watch ends before a new one starts. Its own callback comes through here as well, so
    // every way of closing does the same work.
    forget?.();
    forget = open ? watchPopup(panel, () => toggle(false), button) : undefined;
    panel.classList.toggle('show', open);
    button.setAttribute('aria-expanded', String(open));
    // After the class has changed, because draw skips a closed panel; before place, which needs
    // the width of the drawn content.
    draw();
    if (open) place(panel, button);
    // The panel stands far from its button in the page: the keyboard is led there and back.
    const next = open ? panel.querySelector<HTMLElement>('.btn') : panel.contains(document.activeElement) && button;
    // On closing, the button gets the focus only if the panel still had it. A click into another
    // field keeps the focus there.
    if (next) next.focus();
  };
  button.addEventListener('click', () => toggle(!isOpen()));
  window.addEventListener('resize', () => isOpen() && place(panel, button));
  onTimerChange.add(draw);
  onRestChange.add(draw);
  Store.on('pomodoroHistory', draw);
}

function drawButton(button: HTMLElement): void {
  button.classList.toggle('running', timer.running);
  const label = byId('navbar-pomodoro-label');
  // A paused round still shows its time, as its remaining seconds are above zero; otherwise the
  // button has its plain name.
  if (label) label.textContent = timer.running || timer.remaining > 0 ? clock(shownSeconds()).join(':') : '番茄';
}

/** Flush with the button's right edge, inside the window. */
function place(panel: HTMLElement, button: HTMLElement): void {
  const { right } = button.getBoundingClientRect();
  const width = panel.offsetWidth;
  // With a panel of 300 in a window of 1200, a button ending at 1000 gives 700; one ending at 1198
  // gives 892 instead of 898. In a window too narrow for both gaps the outer max wins, so the left
  // edge stays visible.
  const left = Math.max(GAP, Math.min(Math.round(right - width), innerWidth - width - GAP));
  panel.style.left = `${left}px`;
}

function timerCard(): TemplateResult {
  const [minutes, seconds] = clock(shownSeconds());
  // A round under way counts by its own duration; before it starts, the chosen length stands in.
  const total = (timer.duration || timer.selectedMinutes) * 60;
  // The share still to go: 600 seconds of a 25-minute round are 600 / 1500 = 0.4, so 0.6 of the
  // ring is hidden. Zero remaining means not begun and shows a full ring.
  const left = Math.min(1, (timer.remaining || total) / total);
  // start is wrapped because it takes minutes as its argument, and the click event would otherwise
  // arrive in their place.
  const [label, act] = timer.running
    ? ['暂停', pause]
    : [isPaused() ? '继续' : '开始专注', timer.remaining > 0 ? resume : () => start()];
  return html`<div class="pomodoro-ring">
      <svg viewBox="0 0 120 120" aria-hidden="true">
        <circle cx="60" cy="60" r=${RING_RADIUS} />
        <circle
          class="pomodoro-ring-left"
          cx="60"
          cy="60"
          r=${RING_RADIUS}
          stroke-dasharray=${RING_LENGTH}
          stroke-dashoffset=${RING_LENGTH * (1 - left)}
        />
      </svg>
      <p class="pomodoro-time">
        <span id="pomodoro-panel-minutes">${minutes}</span>:<span id="pomodoro-panel-seconds">${seconds}</span>
      </p>
    </div>
    <div class="pomodoro-lengths" role="group" aria-label="专注时长（分钟）">${LENGTHS.map(lengthPill)}</div>
    <div class="pomodoro-actions">
      <button id="pomodoro-panel-start" class="btn btn-primary" type="button" @click=${act}>${label}</button>
      <button id="pomodoro-panel-reset" class="btn" type="button" @click=${reset}>重置</button>
    </div>
    <div id="pomodoro-panel-stats" class="pomodoro-stats">${statistics()}</div>`;
}

function lengthPill(minutes: number): TemplateResult {
  // The lengths can't be changed while the timer runs; a paused round leaves them open.
  const isChosen = minutes === timer.selectedMinutes;
  return html`<button
    class="chip ${isChosen ? 'active' : ''}"
    type="button"
    aria-pressed=${isChosen}
    ?disabled=${timer.running}
    @click=${() => choose(minutes)}
  >
    ${minutes}
  </button>`;
}

function statistics(): TemplateResult {
  const stats = focusSoFar();
  // Total rounds decide, not the last seven days: after a quiet week the totals remain, above
  // seven minimal bars.
  if (stats.totalRounds === 0) return html`<p>完成第一轮 15 分钟以上的专注，这里会记下累计与近 7 天</p>`;
  return html`<p>累计专注 ${stats.totalRounds} 轮 · ${stats.totalMinutes} 分钟</p>
    <div class="pomodoro-bars">${bars(stats)}</div>`;
}

function bars({ last7 }: PomodoroStats): TemplateResult[] {
  // The longest day sets the scale. At least 1, or a week without focus would divide by zero.
  const scale = Math.max(1, ...last7.map(({ minutes }) => minutes));
  return last7.map(({ day, minutes, isToday, weekday }) => {
    // If the longest day has 50 minutes, 25 minutes become 22 pixels. A day with none keeps 3, so
    // that its place in the row can be seen.
    const height = Math.max(3, Math.round((minutes / scale) * BAR_HEIGHT));
    return html`<span class="pomodoro-bar ${isToday ? 'today' : ''}" title="${dayName(day)} · 专注 ${minutes} 分钟">
      <i style="height: ${height}px"></i>${WEEKDAYS[weekday]}
    </span>`;
  });
}

/** The last seven days as bars, for other pages. */
export function renderBars(container: HTMLElement | null, stats: PomodoroStats | null): void {
  // Does nothing without a container or statistics; what was drawn there before stays.
  if (container && stats) render(html`<div class="pomodoro-bars">${bars(stats)}</div>`, container);
}

function restCard(): TemplateResult {
  // Computed from the present time at each drawing, so the countdown moves only when something
  // calls draw.
  const { left, phase, label } = restState(Date.now());
  const rain = html`<button class="chip ${hasRain() ? 'active' : ''}" type="button" aria-pressed=${hasRain()} @click=${toggleRain}>
    🌧️ 轻雨声
  </button>`;
  return html`<div id="pomodoro-rest-card" class="pomodoro-rest">
    <div class="pomodoro-breath ${phase}"><span>${label}</span></div>
    <p class="pomodoro-time">${clock(left).join(':')}</p>
    <p class="hint">休息一下，什么都不看</p>
    <div class="pomodoro-actions">
      ${modules.BgmModule ? rain : ''}
      <button class="btn" type="button" @click=${cancelRest}>结束休息</button>
    </div>
  </div>`;
}
