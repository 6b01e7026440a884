/*
 * Sets the settings up in two stages. The cards' search words and the route are registered at
 * once, while the controls are built only after `store-ready`, when the profile form, for one, can
 * read what is stored.
 */
import { attempt } from '../../../base/data/shared/attempt';
import { byId, onClick } from '../../../base/dom/page/elements';
import { modules } from '../../modules/page/modules';
import { registerPage } from '../../ui/page/pages';
import { initAbout } from './about';
import { initGeneralSettings } from './general';
import { registerOwnCards } from './own-cards';
import { initSettingsPages, showSettingsPage } from './pages';
import { initProfileForm } from './profile';
import { initSettingsSearch } from './search-box';
import { initSecretFields } from './secret-fields';

/** One that fails costs only its own controls. */
const PARTS = [
  initSettingsPages,
  initSettingsSearch,
  initProfileForm,
  bindDataActions,
  () => initSecretFields(byId('settings-module')!),
  initAbout,
  initGeneralSettings,
];

export function registerSettings(): void {
  registerOwnCards();
  // After every other subscriber: what they publish decides which cards there are.
  document.addEventListener('store-ready', () => queueMicrotask(setUp));
  registerPage({
    route: 'settings',
    section: 'settings-module',
    // An address without a second part opens `general`, which is also where `showSettingsPage`
    // ends up for a page that isn't offered.
    enter: (page = 'general') => showSettingsPage(page),
  });
}

function setUp(): void {
  for (const init of PARTS) attempt('设置', init);
}

/**
 * Each function is looked up in `modules` at the click, so it may be published after this has run.
 * Until then its button does nothing.
 */
function bindDataActions(): void {
  onClick('settings-export', () => modules.exportData?.());
  onClick('settings-import', () => modules.importData?.());
  onClick('settings-trash', () => modules.openTrashModal?.());
  onClick('settings-clear', () => void modules.clearAllData?.());
}
