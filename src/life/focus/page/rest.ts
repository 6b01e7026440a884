import { MINUTE_MS } from '../../../base/data/shared/dates';
import { Listeners } from '../../../base/data/shared/listeners';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { showNotice } from '../../../shell/ui/page/notices';
import { Sfx } from '../../../shell/ui/page/sound/sfx';
import { restMinutes } from '../shared/focus-stats';
import { onRoundEnd } from './pomodoro-timer';

const REDRAW_MS = 500;

/** Seconds of one breath from its beginning. */
const BREATH = [
  { phase: 'in', until: 4, label: '吸气' },
  { phase: 'hold', until: 6, label: '屏住' },
  { phase: 'out', until: 12, label: '呼气' },
];
const BREATH_SECONDS = 12;

let rest: { startedAt: number; endAt: number; timer: ReturnType<typeof setInterval> } | undefined;

/** On every change that shows. */
export const onRestChange = new Listeners<[]>();
onRoundEnd.add(cancelRest);

export const isResting = (): boolean => rest !== undefined;

/** Seconds left, and what to do with one's breath: read from the clock, so that late timers don't put it out of step. */
export function restState(now: number): { left: number; phase: string; label: string } {
  const { startedAt = now, endAt = now } = rest ?? {};
  const second = ((now - startedAt) / 1000) % BREATH_SECONDS;
  const { phase, label } = BREATH.find(({ until }) => second < until)!;
  return { left: Math.max(0, Math.ceil((endAt - now) / 1000)), phase, label };
}

/** Short rounds earn no rest. */
export function beginRest(roundMinutes: number): void {
  const minutes = restMinutes(roundMinutes);
  if (minutes === 0 || Store.load('learningRewardSettings')?.autoRest === false) return;
  cancelRest();
  const startedAt = Date.now();
  const endAt = startedAt + minutes * MINUTE_MS;
  const timer = setInterval(() => (Date.now() < endAt ? onRestChange.emit() : endNaturally()), REDRAW_MS);
  rest = { startedAt, endAt, timer };
  if (hasRain()) playRain('begin');
  onRestChange.emit();
}

export function cancelRest(): void {
  if (!rest) return;
  clearInterval(rest.timer);
  rest = undefined;
  playRain('end');
  onRestChange.emit();
}

function endNaturally(): void {
  cancelRest();
  Sfx.soft();
  void showNotice('休息好了，随时再来一轮');
}

export const hasRain = (): boolean => Boolean(Store.load('learningRewardSettings')?.restRain);

/** Also decides whether later rests begin with rain. */
export function toggleRain(): void {
  const on = !hasRain();
  Sfx.update({ restRain: on });
  playRain(on ? 'begin' : 'end');
  onRestChange.emit();
}

const playRain = (op: 'begin' | 'end'): void => followUp(() => modules.BgmModule?.restRain(op));
