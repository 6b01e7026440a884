import { publish } from '../../../shell/modules/page/modules';
import { LEGACY_ACC } from '../shared/looks';
import * as parts from '../shared/parts';
import * as portrait from '../shared/portrait';
import * as shapes from '../shared/shapes';
import * as sketch from '../shared/sketch';
import { create } from './host';

export const LWEngine = { sketch, shapes, parts, portrait };
export const LWHost = { create, LEGACY_ACC };

/** The character engine as both windows use it. It needs nothing of the main window. */
export function registerEngine(): void {
  publish('LWEngine', LWEngine);
  publish('LWHost', LWHost);
}
