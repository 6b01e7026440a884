import { registerLater } from '../../../shell/modules/page/later';

export function registerSkills(): void {
  registerLater({
    name: '技能库',
    load: () => import('./library').then(({ registerLibrary }) => registerLibrary()),
    opens: ['AgentScope.toggleSkillsSidebar'],
    isRare: true,
  });
}
