/*
 * Plans three kinds of action around the assistant itself: a lasting instruction for how it talks,
 * a task for the Agent, and a memory. Each plan checks that there is a text and shortens it for
 * the card's line, while act works later with the whole text.
 */
import { modules } from '../../../../shell/modules/page/modules';
import { addPersonaInstruction } from '../../../context/page/custom-persona';
import { addMemory } from '../../../context/page/memories';
import type { MemoryDraft } from '../../../context/shared/memories';
import { Refusal, trimmedText, Unclear } from '../../shared/fields';
import { type ActionKind, opening } from './kind';

export const personaKinds = {
  update_custom_persona: {
    label: '以后照你说的来',
    fields:
      'instructions（性格、说话方式、行为准则）、everywhere（只是说话习惯，比如「简短一点」「别叫我全名」，换成哪个人格都该照做，就写 true）。用户要求你以后怎么说话、怎么做时才用；每次都加在已有的上面，不会覆盖',
    plan({ instructions, everywhere }) {
      const instruction = trimmedText(instructions);
      if (!instruction) throw new Unclear('没说要怎么改');
      // Only a real true makes the instruction hold everywhere; the string "true" or a missing
      // field counts as false.
      return { ...opening(instruction, 60), act: () => addPersonaInstruction(instruction, everywhere === true) };
    },
  },
} satisfies Record<string, ActionKind>;

export const agentKinds = {
  invoke_agent: {
    label: '调用 Agent',
    fields: 'task（给 Agent 的任务，要具体、能直接执行）。写清楚要什么结果，用什么库、什么办法由 Agent 自己定',
    plan({ task }) {
      const text = trimmedText(task);
      if (!text) throw new Unclear('没说要做什么');
      return {
        ...opening(text, 80),
        details: ['会打开 Agent 页填好，由你来发送'],
        act() {
          // Checked in the deed and not in the plan, so the card can be shown before the module is
          // there.
          if (!modules.AgentModule) throw new Refusal('Agent 还没准备好');
          // Fills in the full task, not the beginning of 80 characters that the card shows.
          // Nothing is sent from here.
          modules.AgentModule.prefillTask(text);
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;

export const memoryKinds = {
  save_memory: {
    label: '保存记忆',
    fields:
      'content（120 字以内。用户会看到这句话：写得像当面说得出口；以后要发生的事写上日期）、memory_type（"happy_moment" 快乐时刻、"tough_time" 艰难时刻、"achievement" 成就、"preference" 偏好、"health" 身体状况和忌口、"trait" 性格、"person" 重要的人、"dream" 梦想）、valence（"positive"、"negative"、"mixed"）、emotion_tags（情绪词数组）、importance（1 到 5；5 是人生转折，比如亲人去世、分手、生孩子，会一直记着）',
    plan(action) {
      // The portrait is written from all records, once a day: a sentence out of a talk takes the place of none.
      const content = trimmedText(action.content) || trimmedText(action.profile_update);
      // Reached when both content and profile_update are missing or blank, since a blank content
      // falls through to the other field.
      if (!content) throw new Unclear('没说要记住什么');
      return {
        ...opening(content, 50),
        act() {
          // content stands after the spread so that the trimmed text, or the one taken from
          // profile_update, replaces the raw field. The other fields pass on as the model wrote
          // them, since the cast checks nothing at run time. A falsy answer from addMemory is told
          // as already remembered.
          if (!addMemory({ ...action, content } as MemoryDraft)) throw new Refusal('这件事早就记住了');
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
