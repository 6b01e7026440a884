import { initSettingsPages } from './pages';

export function registerSettings(): void {
  // After every other subscriber: what they publish decides which cards there are.
  document.addEventListener('store-ready', () => queueMicrotask(setUp));
}

function setUp(): void {
  initSettingsPages();
}
