import type { PageBridge } from '../shared/page-bridge';

/** The main process's door, put into the page before any script of ours. Missing in an ordinary browser. */
export const bridge: PageBridge | undefined = (globalThis as { lorwen?: PageBridge }).lorwen;
