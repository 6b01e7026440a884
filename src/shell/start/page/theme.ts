import { Store } from '../../store/page/store';
import { setRootTheme } from './root-theme';

/** Skins and the theme of the page that each sets. */
const THEME_SKINS = new Map<unknown, string>([
  ['classic', ''],
  ['journal', 'journal'],
]);

const choices = (): NodeListOf<HTMLInputElement> => document.querySelectorAll('input[name="app-skin"]');

/** An unknown skin counts as classic and stays stored. */
function showSkin(): void {
  const stored = Store.load('appTheme');
  const skin = THEME_SKINS.has(stored) ? stored : 'classic';
  setRootTheme(THEME_SKINS.get(skin)!);
  for (const choice of choices()) choice.checked = choice.value === skin;
}

/** Shows the stored skin, here and in the settings. */
export function initThemeSkin(): void {
  showSkin();
  Store.on('appTheme', showSkin);
  for (const choice of choices())
    choice.addEventListener(
      'change',
      () => choice.checked && void Store.save('appTheme', choice.value as 'classic' | 'journal'),
    );
}
