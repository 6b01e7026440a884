import { setText } from '../../../../base/dom/page/elements';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { SkillRecord } from '../../../../shell/bridge/shared/types';
import { modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import { matchSkill, skillPrompt } from '../../shared/slash-commands';
import { workspace } from './workspace';

let asked = 0;

/** Those of the folder, and those for everywhere. */
export async function loadSkills(): Promise<void> {
  const round = ++asked;
  const skills = await bridge!.ipc.invoke('agent-list-skills', workspace.path ?? '.');
  if (round !== asked) return;
  modules.AgentScope!.lastLoadedSkills = skills ?? [];
  showCount();
}

/** Keeps the list up to date with the folder. */
export function followSkills(): void {
  const load = (): unknown => loadSkills().catch((error) => console.warn('[Agent] init 预加载技能失败:', error));
  workspace.onChange.add(load);
  Store.on('agentHiddenSkills', showCount);
  // The agent may have made one.
  bridge?.ipc.on('agent-progress', (event) => {
    if (event.type === 'stats' || (event.type === 'tool_complete' && event.toolName === 'create_skill')) load();
  });
  load();
}

/** Those of other programs are no part of the library. */
function showCount(): void {
  const { length } = visibleSkills().filter(({ source }) => source !== 'external');
  setText('agent-skills-count', length > 0 ? String(length) : '');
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
