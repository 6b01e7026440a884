import { bridge } from '../../../../shell/bridge/page/bridge';
import type { SkillRecord } from '../../../../shell/bridge/shared/types';
import { modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import { matchSkill, skillPrompt } from '../../shared/slash-commands';
import { workspace } from './workspace';

/** Those of the folder, and those for everywhere. */
export async function loadSkills(): Promise<void> {
  const scope = modules.AgentScope;
  if (!scope) return;
  try {
    const skills = (await bridge!.ipc.invoke('agent-list-skills', workspace.path ?? '.')) ?? [];
    scope.lastLoadedSkills = skills;
    scope.updateSkillsCount?.(skills);
  } catch (error) {
    console.warn('[Agent] init 预加载技能失败:', error);
  }
}

/** What "/" offers: without those that the user has hidden. */
export function visibleSkills(): SkillRecord[] {
  const hidden: readonly string[] = Store.load('agentHiddenSkills', []);
  return (modules.AgentScope?.lastLoadedSkills ?? []).filter(({ name }) => name && !hidden.includes(name));
}

/** What the agent is asked when a text calls a skill; null: it doesn't. */
export function skillTask(text: string): string | null {
  const called = matchSkill(visibleSkills(), text);
  return called && skillPrompt(called.skill.name, called.args);
}
