/*
 * Adds the types of four memory functions to the page's shared module list; the imports are
 * type-only, so nothing is loaded at run time.
 */
import type { renderFactMemory } from './fact-memory';
import type { forgetMemory } from './memories';
import type { renderMemoryBank } from './memory-bank';
import type { toggleMemoryPanel } from './memory-panel';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    renderMemoryBank: typeof renderMemoryBank;
    renderFactMemory: typeof renderFactMemory;
    toggleMemoryPanel: typeof toggleMemoryPanel;
    forgetMemory: typeof forgetMemory;
  }
}
