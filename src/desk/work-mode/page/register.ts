/*
 * Announces the page to the shell under its route; the page's code is imported once `load` is
 * called.
 */
import { registerLater } from '../../../shell/modules/page/later';
import { registerPage } from '../../../shell/ui/page/pages';

export function registerWorkMode(): void {
  registerLater({
    name: '思维链',
    load: () => import('./work-mode').then(({ registerWorkModePage }) => registerWorkModePage()),
  });
  registerPage({ route: 'workmode', section: 'workmode-module', later: '思维链' });
}
