import { byId } from '../../../base/dom/page/elements';

const FADE_MS = 500;
/** Beside the slogan of the markup. */
const QUOTES = [
  '每一个清晨都是新的开始',
  '你的坚持，终将美好',
  '今天也要加油呀',
  '生活明朗，万物可爱',
  '慢慢来，比较快',
  '你比想象中更强大',
  '保持热爱，奔赴山海',
  '愿你所有的努力都不被辜负',
  '记录生活的每一天',
  '此刻的美好，值得铭记',
  '让每一天都有意义',
  '今天的你，比昨天更优秀',
  '用心感受，用笔记录',
  '每一天都是全新的礼物',
  '成长的路上，你并不孤单',
  '把日子过成诗',
  '愿你眼里有光，心中有爱',
  '记录美好，遇见更好的自己',
  'Lorwen陪你，温暖每一天',
];

/** The words come in once, in their own typeface, instead of changing it under the reader's eyes. */
export async function initSplash(typefaces: Promise<unknown>): Promise<void> {
  const line = byId('splash-quote');
  const quote = QUOTES[Math.floor(Math.random() * (QUOTES.length + 1))];
  if (line && quote) line.textContent = quote;
  await typefaces;
  const words = [...document.querySelectorAll('.splash-words')];
  await Promise.allSettled(words.map((text) => document.fonts.load(getComputedStyle(text).font, text.textContent)));
  for (const text of words) text.classList.add('show');
}

export function updateSplashProgress(percent: number, status = ''): void {
  const fill = byId('splash-progress-fill');
  if (fill) fill.style.transform = `scaleX(${percent / 100})`;
  const line = byId('splash-status');
  if (line && status) line.textContent = status;
}

/** The start ends here: the splash stays, says why, and offers another try. */
export function showSplashError(reason: string): void {
  updateSplashProgress(0, reason);
  byId('splash-screen')?.classList.add('error');
  const retry = byId('splash-retry');
  if (!retry) return;
  retry.hidden = false;
  retry.addEventListener('click', () => location.reload());
  retry.focus();
}

export function hideSplash(): void {
  const splash = byId('splash-screen');
  if (!splash) return;
  splash.style.opacity = '0';
  setTimeout(() => {
    splash.style.display = 'none';
  }, FADE_MS);
}
