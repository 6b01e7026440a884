import { Store } from '../../store/page/store';
import { setRootTheme } from './root-theme';

/** Skins and the theme of the page that each sets. */
const THEME_SKINS = new Map<unknown, string>([
  ['classic', ''],
  ['journal', 'journal'],
]);

/** Shows the stored skin, here and in the settings. An unknown one counts as classic and stays stored. */
export function initThemeSkin(): void {
  const stored = Store.load('appTheme');
  const skin = THEME_SKINS.has(stored) ? stored : 'classic';
  setRootTheme(THEME_SKINS.get(skin)!);
  for (const choice of document.querySelectorAll<HTMLInputElement>('input[name="app-skin"]')) {
    choice.checked = choice.value === skin;
    choice.addEventListener('change', () => {
      if (!choice.checked) return;
      void Store.save('appTheme', choice.value as 'classic' | 'journal');
      setRootTheme(THEME_SKINS.get(choice.value)!);
    });
  }
}
