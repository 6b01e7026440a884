import { byId } from '../../../base/dom/page/elements';

const FADE_MS = 500;

export function updateSplashProgress(percent: number, status = ''): void {
  const fill = byId('splash-progress-fill');
  if (fill) fill.style.transform = `scaleX(${percent / 100})`;
  const line = byId('splash-status');
  if (line && status) line.textContent = status;
}

export function hideSplash(): void {
  const splash = byId('splash-screen');
  if (!splash) return;
  splash.style.opacity = '0';
  setTimeout(() => {
    splash.style.display = 'none';
  }, FADE_MS);
}
