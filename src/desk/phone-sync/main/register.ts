/*
 * Ties the sync server to the app: pages steer it over the bridge and hear from it of changed
 * values and new devices, while clearing the app's data makes it forget its devices and quitting
 * closes it.
 */
import { networkInterfaces } from 'node:os';
import { recordOf } from '../../../base/data/shared/objects';
import type { MainContext } from '../../../shell/start/main/context';
import { SyncServer } from './sync-server';

export function registerPhoneSync({ userData, store, secrets, log, now, bridge, life }: MainContext): Promise<void> {
  const server = new SyncServer({
    userData,
    store,
    secrets,
    log,
    now: () => now().getTime(),
    interfaces: networkInterfaces,
    // Lists are long, and the pages have them from the store.
    onUpdate: (key, value) =>
      bridge.broadcast('sync-event', value === undefined || Array.isArray(value) ? { key } : { key, value }),
    onPaired: (device) => bridge.broadcast('sync-paired', device),
  });
  bridge.handle('sync-get-status', () => server.getStatus());
  bridge.handle('sync-set-enabled', (on) => server.setEnabled(!!on));
  bridge.handle('sync-begin-pairing', () => server.beginPairing());
  bridge.handle('sync-end-pairing', () => server.endPairing());
  bridge.handle('sync-manage-device', (device) => server.removeDevice(String(recordOf(device).id)));
  life.onCleared.push(() => server.forgetDevices());
  life.onQuit.push(() => server.close());
  // Comes last, when the handlers and hooks are in place, so pages can ask while the server is
  // still resuming.
  return server.resume();
}
