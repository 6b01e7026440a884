import { publish } from '../../../shell/modules/page/modules';
import { loadPersonaFile } from './persona';
import { fillPersonaEditor, initPersonaEditor } from './persona-editor';
import { initPersonaMode } from './persona-mode';

export function registerContext(): void {
  void loadPersonaFile();
  publish('refreshPersonaEditor', () => void fillPersonaEditor());
  document.addEventListener('store-ready', initPersonaMode, { once: true });
  document.addEventListener('store-ready', initPersonaEditor, { once: true });
}
