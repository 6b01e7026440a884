import { publish } from '../../../shell/modules/page/modules';
import { initFactMemory, renderFactMemory } from './fact-memory';
import { initMemoryBank, renderMemoryBank } from './memory-bank';
import { initMemoryPanel, toggleMemoryPanel } from './memory-panel';

export function registerMemoryPage(): void {
  publish('renderMemoryBank', renderMemoryBank);
  publish('renderFactMemory', renderFactMemory);
  publish('toggleMemoryPanel', toggleMemoryPanel);
  initMemoryBank();
  initFactMemory();
  initMemoryPanel();
}
