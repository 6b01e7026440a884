import { Store } from '../../store/page/store';

/** Skins and the `data-theme` of the root element that each sets. */
const THEME_SKINS = new Map<unknown, string | null>([
  ['classic', null],
  ['journal', 'journal'],
]);

const skinChoices = (): NodeListOf<HTMLInputElement> => document.querySelectorAll('input[name="app-skin"]');

function applyThemeSkin(skin: string): void {
  const theme = THEME_SKINS.get(skin);
  if (theme) document.documentElement.dataset.theme = theme;
  else delete document.documentElement.dataset.theme;
}

/** Shows the stored skin, here and in the settings. An unknown one counts as classic and stays stored. */
export function syncThemeSkinFromStore(): void {
  const stored = Store.load('appTheme', 'classic');
  const skin = THEME_SKINS.has(stored) ? stored : 'classic';
  applyThemeSkin(skin);
  for (const choice of skinChoices()) choice.checked = choice.value === skin;
}

export function initThemeSkin(): void {
  syncThemeSkinFromStore();
  for (const choice of skinChoices())
    choice.addEventListener('change', () => {
      if (!choice.checked) return;
      void Store.save('appTheme', choice.value as 'classic' | 'journal');
      applyThemeSkin(choice.value);
    });
}
