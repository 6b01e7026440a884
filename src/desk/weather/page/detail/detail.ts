import { render } from 'lit-html';
import { byId, onClick } from '../../../../base/dom/page/elements';
import { Store } from '../../../../shell/store/page/store';
import { Dialog } from '../../../../shell/ui/page/dialog';
import { isAnythingOpen } from '../../../../shell/ui/page/outside';
import { isPageSeen } from '../../../../shell/ui/page/pages';
import { isWeatherCacheUsable, presentWeather } from '../../shared/present';
import { refreshWeather } from '../refresh';
import { cockpit } from './cockpit';
import { animateWeatherDetail } from './entrance';
import { readings } from './readings';

const TOLD_MS = 1500;

const dialog = new Dialog('weather-detail-modal', { onClosed: stop });
let moves = { kill: (): void => {} };
/** True while a refresh runs that the view began as it opened. */
let isRefreshing = false;

const isShown = (): boolean => dialog.isOpen && !dialog.isLeaving;

function stop(): void {
  moves.kill();
}

/** Shows what is stored. False: there is nothing. */
function draw(): boolean {
  const present = presentWeather(Store.load('weatherCache'), Date.now());
  if (!present) return false;
  stop();
  // The last entrance may have left its traces on what is drawn again.
  for (const [id, content] of [
    ['weather-head', cockpit(present)],
    ['weather-detail-content', readings(present)],
  ] as const) {
    const part = byId(id)!;
    render(null, part);
    render(content, part);
  }
  if (!isShown()) dialog.open(byId('weather-detail-content'));
  moves = animateWeatherDetail(dialog.element, present.record.temp);
  return true;
}

/**
 * At once from the stored record, then anew when there is a younger one. Without any, once the first has come, unless the
 * user has gone on to something else.
 */
export async function openWeatherDetail(): Promise<void> {
  const entry = Store.load('weatherCache');
  const wasDrawn = draw();
  if (isRefreshing || (wasDrawn && isWeatherCacheUsable(entry, Date.now()))) return;
  isRefreshing = true;
  await refreshWeather(true);
  isRefreshing = false;
  const isNew = Store.load('weatherCache')?.ts !== entry?.ts;
  const isAwaited = !wasDrawn && isPageSeen('welcome') && !isAnythingOpen();
  if (isNew && (isShown() || isAwaited)) draw();
}

async function refresh(): Promise<void> {
  const button = byId('weather-detail-refresh', HTMLButtonElement)!;
  const before = Store.load('weatherCache')?.ts;
  button.disabled = true;
  button.textContent = '更新中…';
  await refreshWeather(true);
  const isNew = Store.load('weatherCache')?.ts !== before;
  if (isNew && isShown()) draw();
  button.textContent = isNew ? '✓ 已更新' : '更新失败';
  button.disabled = false;
  setTimeout(() => {
    if (!button.disabled) button.textContent = '刷新数据';
  }, TOLD_MS);
}

export function registerWeatherDetail(): void {
  onClick('weather-detail-refresh', () => void refresh());
}
