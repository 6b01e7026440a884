/*
 * Has `AgentScope` load the skills again and then tells the listeners of `onSkills`, even after a
 * failure, so views draw whatever list is there.
 */
import { Listeners } from '../../../base/data/shared/listeners';
import { errorMessage } from '../../../base/data/shared/objects';
import { modules } from '../../../shell/modules/page/modules';
import { showToast } from '../../../shell/ui/page/toast';

/** The skills were listed anew. */
export const onSkills = new Listeners<[]>();

export async function reloadSkills(): Promise<void> {
  try {
    await modules.AgentScope?.loadSkills?.();
  } catch (error) {
    showToast(`加载技能列表失败: ${errorMessage(error)}`, 'error');
  }
  onSkills.emit();
}
