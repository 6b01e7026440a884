import { Store } from '../../store/page/store';
import { setRootTheme } from './root-theme';

/** Skins and the theme of the page that each sets. */
const THEME_SKINS = new Map<unknown, string>([
  ['classic', ''],
  ['journal', 'journal'],
]);

const skinChoices = (): NodeListOf<HTMLInputElement> => document.querySelectorAll('input[name="app-skin"]');

/** Shows the stored skin, here and in the settings. An unknown one counts as classic and stays stored. */
export function syncThemeSkinFromStore(): void {
  const stored = Store.load('appTheme', 'classic');
  const skin = THEME_SKINS.has(stored) ? stored : 'classic';
  setRootTheme(THEME_SKINS.get(skin)!);
  for (const choice of skinChoices()) choice.checked = choice.value === skin;
}

export function initThemeSkin(): void {
  syncThemeSkinFromStore();
  for (const choice of skinChoices())
    choice.addEventListener('change', () => {
      if (!choice.checked) return;
      void Store.save('appTheme', choice.value as 'classic' | 'journal');
      setRootTheme(THEME_SKINS.get(choice.value)!);
    });
}
