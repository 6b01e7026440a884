/*
 * Starts loading the persona file and announces the persona page with its search words, while the
 * two cards wait for the store.
 */
import { registerSettingsCards } from '../../../shell/settings/page/cards';
import { loadPersonaFile } from './persona';
import { fillPersonaEditor, initPersonaEditor } from './persona-editor';
import { initPersonaMode } from './persona-mode';

export function registerContext(): void {
  void loadPersonaFile();
  registerSettingsCards({
    page: 'persona',
    fill: fillPersonaEditor,
    words: {
      'settings-persona-mode': ['人格模式', '人格、人设、性格、persona、学姐、自定义人格'],
      'persona-template-editor': ['人格模板', '人格模板、人格编辑、人格设定、改人格、语气、persona.md、人格文件'],
    },
  });
  // The card reads the store as it starts and adds listeners, hence after loading and only once.
  document.addEventListener('store-ready', initPersonaMode, { once: true });
  document.addEventListener('store-ready', initPersonaEditor, { once: true });
}
