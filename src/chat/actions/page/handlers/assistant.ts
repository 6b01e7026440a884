/*
 * Carries out what a chat action asks of the assistant itself: remembering something, preparing a
 * task for the agent, or changing the persona. Each handler trims its texts and throws a `Refusal`
 * if nothing is left, before it passes anything on. The forecasts only supply lines to read and
 * change nothing.
 */
import { modules } from '../../../../shell/modules/page/modules';
import { addPersonaInstruction } from '../../../context/page/custom-persona';
import { addMemory } from '../../../context/page/memories';
import { updateUserProfile } from '../../../context/page/profile';
import type { MemoryDraft } from '../../../context/shared/memories';
import { Refusal, trimmedText } from '../../shared/fields';
import type { ForecastsOf, HandlersOf } from './handler';

export const assistantHandlers: HandlersOf<'save_memory' | 'invoke_agent' | 'update_custom_persona'> = {
  save_memory(action) {
    const profile = trimmedText(action.profile_update);
    const content = trimmedText(action.content);
    if (!profile && !content) throw new Refusal('没说要记住什么');
    if (profile) updateUserProfile(profile);
    // A memory that `addMemory` turns down is a refusal only when it was all there was. With a
    // profile update beside it the action still counts as done, since that part has been passed
    // on.
    if (content && !addMemory(action as MemoryDraft) && !profile) throw new Refusal('这件事早就记住了');
  },
  invoke_agent({ task }) {
    const text = trimmedText(task);
    if (!text) throw new Refusal('没说要做什么');
    if (!modules.AgentModule) throw new Refusal('Agent 还没准备好');
    // Only fills the task in; as the forecast tells the user, sending it is left to them.
    modules.AgentModule.prefillTask(text);
  },
  update_custom_persona({ instructions }) {
    const instruction = trimmedText(instructions);
    if (!instruction) throw new Refusal('没说要怎么改');
    addPersonaInstruction(instruction);
  },
};

export const assistantForecasts: ForecastsOf<keyof typeof assistantHandlers> = {
  save_memory: ({ profile_update }) => ({ lines: [trimmedText(profile_update)] }),
  invoke_agent: () => ({ lines: ['会打开 Agent 页填好，由你来发送'] }),
};
