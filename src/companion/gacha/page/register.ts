import { publish } from '../../../shell/start/page/modules';
import * as coins from '../shared/coins';
import * as drawing from '../shared/draw';
import * as record from '../shared/record';

export function registerGacha(): void {
  publish('LorwenGacha', { ...coins, ...drawing, ...record });
}
