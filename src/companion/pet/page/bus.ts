import { Listeners } from '../../../base/data/shared/listeners';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { PetBusDetail } from '../../../shell/bridge/shared/types';
import type { Modules } from '../../../shell/modules/page/modules';

const handlers = new Listeners<[PetBusDetail]>();

/** Tells the pet here, and the one on the desktop, what the user did. */
export const PetBus: Modules['PetBus'] = {
  emit(type, payload) {
    const event = { type, payload } as PetBusDetail;
    handlers.emit(event);
    bridge?.ipc.send('pet-behavior-event', event);
  },
  on: (handler) => handlers.add(handler),
};
