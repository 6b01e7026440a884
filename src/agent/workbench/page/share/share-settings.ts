/*
 * Shows the stored theme and width of the share cards and saves a new choice at once, binding its
 * handlers only on the first call.
 */
import { onChoice, setChoice } from '../../../../shell/settings/page/choices';
import { Store } from '../../../../shell/store/page/store';
import { shareConfig } from '../../shared/share/config';

let isBound = false;

/** Whenever the settings are shown. */
export function initShareSettingsCard(): void {
  const { theme, width } = shareConfig(Store.load('shareConfig'));
  setChoice('share-theme', theme);
  setChoice('share-width', width);
  if (!isBound) for (const field of ['theme', 'width'] as const) saveOnChoice(field);
  isBound = true;
}

function saveOnChoice(field: 'theme' | 'width'): void {
  onChoice(`share-${field}`, (value) => {
    // Read at the time of the choice, so changing the theme keeps the latest width.
    const config = shareConfig(Store.load('shareConfig'));
    void Store.save('shareConfig', shareConfig({ ...config, [field]: value }));
  });
}
