import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { showToast } from '../../../shell/ui/page/toast';

/** Names of skills that neither the page nor the agent offers. */
export const hiddenSkills = (): readonly string[] => Store.load('agentHiddenSkills', []);

const save = (agentHiddenSkills: string[], then?: () => void): void => void keep({ agentHiddenSkills }, then);

export function hideSkill(name: string): void {
  const others = hiddenSkills().filter((hidden) => hidden !== name);
  save([...others, name], () => showToast(`已隐藏「${name}」，可在底部「已隐藏」恢复`));
}

const without = (name: string): string[] => hiddenSkills().filter((hidden) => hidden !== name);

export const unhideSkill = (name: string): void => save(without(name), () => showToast(`已恢复「${name}」`));

/** A skill that has gone, or has another name now: that one stays hidden. */
export function followSkill(name: string, newName?: string): void {
  if (!hiddenSkills().includes(name) || name === newName) return;
  save(newName ? hiddenSkills().map((hidden) => (hidden === name ? newName : hidden)) : without(name));
}
