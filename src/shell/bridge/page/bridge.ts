import type { PageBridge } from '../shared/page-bridge';

/** Put into the page before any script of ours. Missing in an ordinary browser. */
const door = (globalThis as { lorwen?: PageBridge }).lorwen;
let isClosed = false;

/** For a page whose data were replaced: until it starts anew, nothing that it still does reaches the main process. */
export function closeBridge(): void {
  isClosed = true;
}

const ipc: PageBridge['ipc'] | undefined = door && {
  ...door.ipc,
  send(...message) {
    if (!isClosed) door.ipc.send(...message);
  },
  // Who asks in vain waits as long as there is a page.
  invoke: (...question) => (isClosed ? new Promise(() => {}) : door.ipc.invoke(...question)),
};

/** The main process's door. */
export const bridge: PageBridge | undefined = door && ipc && { ...door, ipc };
