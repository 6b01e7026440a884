/*
 * Gathers what the system prompt of the everyday chat is made of and hands it to systemPrompt. The
 * records are wrapped once with the current permissions, and the digest, the area rules, the
 * allowed actions and the nudges all ask that same wrapper. The transcript is read from the store,
 * so the message to be answered must be saved before the call.
 */
import { localDayAndTime } from '../../../base/data/shared/dates';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AiConfig } from '../../../shell/store/shared/records';
import { actionTexts } from '../../actions/page/kinds';
import { DEFAULT_PERMISSIONS } from '../../models/shared/permissions';
import { isBadTime } from '../shared/bad-time';
import { areaRules, dataDigest, nudges } from '../shared/digest/digest';
import { detectEmotionSignal } from '../shared/emotion';
import { guarded } from '../shared/prompt/guarded';
import { systemPrompt } from '../shared/prompt/system-prompt';
import { UserRecords } from '../shared/user-records';
import { latestAgentTasks } from './agent-tasks';
import { buildToneInstructions, taughtInstructions } from './custom-persona';

const NO_RECORDS = '模型服务不肯看用户的记录，所以这次没有给你看。问到了就照实说，不要猜。';

/**
 * The system prompt of the everyday chat, built anew for every message, which must already be in the transcript. Without
 * the user's records where the service refuses to read them.
 */
export function buildSystemPrompt({ persona, permissions }: Partial<AiConfig>, withRecords = true): string {
  // One moment for the records, the check for a hard time and the local time in the prompt, so
  // they can't disagree around midnight.
  const now = new Date();
  const records = new UserRecords(Store.load, now, permissions ?? DEFAULT_PERMISSIONS);
  const history = records.list('aiChatHistory');
  const isHard = isBadTime(history, now);
  // The last two messages of the user, newest first: from a, b, c come c, b. The emotion is read
  // from the first, and an empty history gives an empty text there.
  const messages = history
    .filter(({ role }) => role === 'user')
    .slice(-2)
    .map(({ content }) => content)
    .reverse();
  // Without records the digest, the Agent's tasks and the nudges are all left out. The nudges also
  // go in a hard time, while the pet's line stays and is told of it.
  return systemPrompt({
    custom: persona === 'custom',
    instructions: taughtInstructions(persona),
    tone: buildToneInstructions(persona),
    digest: withRecords
      ? [
          dataDigest(records, {
            messages,
            signal: detectEmotionSignal(messages[0] ?? ''),
            route: location.hash.slice(1) || 'welcome',
          }),
          latestAgentTasks(),
        ]
          .filter(Boolean)
          .join('\n')
      : NO_RECORDS,
    localTime: localDayAndTime(now),
    actions: actionTexts((area) => records.allows(area)),
    areaRules: areaRules(records),
    asides: [
      guarded(() => modules.LorwenPet?.buildStateLine(isHard) ?? ''),
      isHard || !withRecords ? '' : nudges(records),
    ]
      .filter(Boolean)
      .join('\n\n'),
  });
}
