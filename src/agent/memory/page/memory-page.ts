/*
 * Makes four functions of the memory views available by name, then starts the bank, the facts and
 * the panel. The names are the same ones that registerMemory lists for loading later.
 */
import { publish } from '../../../shell/modules/page/modules';
import { initFactMemory, renderFactMemory } from './fact-memory';
import { forgetMemory } from './memories';
import { initMemoryBank, renderMemoryBank } from './memory-bank';
import { initMemoryPanel, toggleMemoryPanel } from './memory-panel';

export function registerMemoryPage(): void {
  publish('renderMemoryBank', renderMemoryBank);
  publish('renderFactMemory', renderFactMemory);
  publish('toggleMemoryPanel', toggleMemoryPanel);
  publish('forgetMemory', forgetMemory);
  initMemoryBank();
  initFactMemory();
  initMemoryPanel();
}
