import { initServerForm } from './add-server';
import { renderCapabilityUsage } from './capability-usage';
import { loadPresets } from './presets';
import { loadServers } from './servers';

let isBound = false;

/** Whenever the page is shown: tasks use and change what it lists. */
export async function showExtensions(): Promise<void> {
  if (!isBound) {
    isBound = true;
    initServerForm();
  }
  await Promise.all([loadPresets(), loadServers(), renderCapabilityUsage()]);
}
