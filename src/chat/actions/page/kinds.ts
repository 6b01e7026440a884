/*
 * Gathers the action kinds of all areas into one table and writes the text that teaches them to
 * the model. The table holds every kind regardless of what the user allows, while actionTexts
 * leaves out those whose area may not be read. A new group has to be entered in both places, or
 * its actions exist without being taught.
 */
import { agentKinds, memoryKinds, personaKinds } from './kinds/assistant';
import { bodyKinds } from './kinds/body';
import { checkInKinds } from './kinds/check-ins';
import { diaryKinds } from './kinds/diaries';
import type { ActionKind, Allows } from './kinds/kind';
import { moneyKinds } from './kinds/money';
import { profileKinds } from './kinds/profile';
import { stickyKinds } from './kinds/sticky-notes';
import { studyKinds } from './kinds/study';
import { taskKinds } from './kinds/tasks';

/** All that the chat can do in the user's tools. */
export const ACTION_KINDS = {
  ...moneyKinds,
  ...personaKinds,
  ...taskKinds,
  ...diaryKinds,
  ...studyKinds,
  ...stickyKinds,
  ...checkInKinds,
  ...profileKinds,
  ...bodyKinds,
  ...agentKinds,
  ...memoryKinds,
};

/**
 * The groups are declared with satisfies, which keeps their literal keys, so this is a union of
 * the real action names and not just string.
 */
export type ActionType = keyof typeof ACTION_KINDS;

/**
 * The wider type lets needs be read on kinds that don't declare it.
 */
type Kinds = Readonly<Record<string, ActionKind>>;

/** What the system prompt teaches of them, with the user's own names in it. */
export function actionTexts(allows: Allows): { records: string; memory: string } {
  // One line for each kind, such as "- check_in：date（…）". A heading stays even when all the kinds
  // under it are filtered out.
  const taught = (heading: string, kinds: Kinds): string =>
    [
      heading,
      ...Object.entries(kinds)
        .filter(([, { needs }]) => !needs || allows(needs))
        .map(([type, { fields }]) => `- ${type}：${typeof fields === 'string' ? fields : fields(allows)}`),
    ].join('\n');
  return {
    records: [
      taught('【记账】', moneyKinds),
      taught('【人格和说话习惯】', personaKinds),
      taught('【任务】', taskKinds),
      taught('【日记】', diaryKinds),
      taught('【学习目标】', studyKinds),
      taught('【便利贴】', stickyKinds),
      taught('【签到 / 心情 / 用户画像 / 挑战】', { ...checkInKinds, ...profileKinds }),
      taught('【身体数据】', bodyKinds),
      taught('【调用 Agent】（很少用到，只限第 3 条点名的四种情况）', agentKinds),
    ].join('\n\n'),
    memory: taught('【保存记忆】', memoryKinds),
  };
}
