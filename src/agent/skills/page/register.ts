/*
 * Registers the skill library for loading on demand and, once the store is ready, offers to
 * install skills that came with imported data.
 */
import { bridge } from '../../../shell/bridge/page/bridge';
import { registerLater } from '../../../shell/modules/page/later';
import { showToast } from '../../../shell/ui/page/toast';

const TOAST_MS = 20_000;

/** They wait until their user wants to see them. */
async function tellOfBrought(): Promise<void> {
  const names = await bridge?.ipc.invoke('agent-brought-skills');
  if (!names?.length) return;
  // The installer is imported only when the toast's button is pressed. Until then nothing is
  // installed.
  const act = async (): Promise<void> => (await import('./install')).installBroughtSkills();
  showToast(`导入的数据里还有 ${names.length} 个技能，装上才能用`, 'info', TOAST_MS, { label: '安装', act });
}

export function registerSkills(): void {
  document.addEventListener('store-ready', () =>
    tellOfBrought().catch((error) => console.warn('[Agent] 没能得知有没有带来的技能:', error)),
  );
  registerLater({
    name: '技能库',
    load: () => import('./library').then(({ registerLibrary }) => registerLibrary()),
    opens: ['AgentScope.toggleSkillsSidebar'],
    isRare: true,
  });
}
