import { registerPage } from '../../../shell/ui/page/pages';

export function registerKnowledgePage(): void {
  registerPage({ route: 'knowledge' });
}
