/*
 * Ties phone sync to the settings page: it publishes `UserID`, registers the card and connects the
 * switch, the pairing buttons and the news of a new phone. The code of the card is loaded only
 * when one of these needs it.
 */
import { byId, onClick } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import { publish } from '../../../shell/modules/page/modules';
import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { showToast } from '../../../shell/ui/page/toast';
import { UserID } from './user-id';

/**
 * Repeated imports give the same module, so all handlers share one countdown.
 */
const card = () => import('./sync-card');

export function registerPhoneSync(): void {
  publish('UserID', UserID);
  registerSettingsCards({
    page: 'data',
    fill: () => card().then(({ renderSyncCard }) => renderSyncCard()),
    words: { 'settings-sync': ['手机同步', '手机、同步、配对、sync、局域网'] },
  });
  const toggle = byId('sync-enabled', HTMLInputElement);
  toggle?.addEventListener('change', () => card().then(({ switchSync }) => switchSync(toggle)));
  onClick('sync-pair-btn', () => card().then(({ startPairing }) => startPairing()));
  onClick('sync-pair-done', () => card().then(({ endPairing }) => endPairing()));
  bridge?.ipc.on('sync-paired', ({ name }) => {
    // Whoever did not expect this can remove it at once.
    showToast(`「${name}」已和这台电脑配对`, 'success');
    void card().then(({ renderSyncCard }) => renderSyncCard());
  });
}
