import { publish } from '../../../shell/start/page/modules';
import * as parts from '../shared/parts';
import * as portrait from '../shared/portrait';
import * as shapes from '../shared/shapes';
import * as sketch from '../shared/sketch';

/** The character engine as both windows use it. It knows nothing of the main window. */
export function registerEngine(): void {
  publish('LWEngine', { sketch, shapes, parts, portrait });
}
