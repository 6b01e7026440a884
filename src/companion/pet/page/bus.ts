import { Listeners } from '../../../base/data/shared/listeners';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { PetBusDetail } from '../../../shell/bridge/shared/types';

const handlers = new Listeners<[PetBusDetail]>();

/** Tells the pet here, and the one on the desktop, what the user did. */
export const PetBus = {
  emit(type: Exclude<PetBusDetail['type'], 'appearance'>, payload?: PetBusDetail['payload']): void {
    const event = { type, payload } as PetBusDetail;
    handlers.emit(event);
    bridge?.ipc.send('pet-behavior-event', event);
  },
  /** Later events only. */
  on(handler: (event: PetBusDetail) => void): void {
    handlers.add(handler);
  },
};
