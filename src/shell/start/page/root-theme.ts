/** The browser keeps the page's last look: the data, which hold the user's choice, come later than the first picture. */
const LAST_THEME = 'lorwenTheme';

/** Skins differ in the `data-theme` of the root element; the classic one has none. */
export function setRootTheme(theme: string): void {
  if (theme) document.documentElement.dataset.theme = theme;
  else delete document.documentElement.dataset.theme;
  localStorage.setItem(LAST_THEME, theme);
}

/** Empties the browser's storage but for the look: earlier editions kept all data there, and a start would take them over. */
export function clearPageStorage(): void {
  const theme = localStorage.getItem(LAST_THEME) ?? '';
  localStorage.clear();
  sessionStorage.clear();
  localStorage.setItem(LAST_THEME, theme);
}

// Before anything is drawn.
setRootTheme(localStorage.getItem(LAST_THEME) ?? '');
