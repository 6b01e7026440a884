import { Listeners } from '../../../base/data/shared/listeners';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import type { ChatUsage } from '../shared/usage';

/** Hears of each finished call of a model that the main process makes, for whatever it is; null: its usage isn't known. */
export const modelCalled = new Listeners<[endpoint: ModelEndpointConfig, usage: ChatUsage | null]>();
