import { publish } from '../../../shell/modules/page/modules';
import { initServerForm } from './add-server';
import { loadPresets } from './presets';
import { loadServers } from './servers';

export function registerMcp(): void {
  publish('refreshMcpPresetsPanel', () => void loadPresets());
  publish('refreshMcpCustomServers', () => void loadServers());
  document.addEventListener('store-ready', initServerForm, { once: true });
}
