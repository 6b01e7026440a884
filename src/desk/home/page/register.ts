import { registerPage } from '../../../shell/ui/page/pages';

export function registerHome(): void {
  registerPage({ route: 'welcome', section: 'welcome-section' });
}
