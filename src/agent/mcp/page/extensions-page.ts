import { initServerForm } from './add-server';
import { renderCapabilityUsage } from './capability-usage';
import { serversChanged } from './changes';
import { loadPresets } from './presets';
import { loadServers } from './servers';

let isBound = false;

/** Whenever the page is shown: tasks use and change what it lists. */
export async function showExtensions(): Promise<void> {
  if (!isBound) {
    isBound = true;
    initServerForm();
    serversChanged.add(() => void showLists());
  }
  await showLists();
}

const showLists = (): Promise<unknown> => Promise.all([loadPresets(), loadServers(), renderCapabilityUsage()]);
