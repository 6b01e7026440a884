import { localDayAndTime } from '../../../base/data/shared/dates';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AiConfig } from '../../../shell/store/shared/records';
import { ACTION_TEXTS } from '../../actions/page/kinds';
import { DEFAULT_PERMISSIONS } from '../../models/shared/permissions';
import { trainedInstructions } from '../shared/custom-persona';
import { dataDigest } from '../shared/digest/digest';
import { guarded } from '../shared/prompt/guarded';
import { systemPrompt } from '../shared/prompt/system-prompt';
import { momentLines } from '../shared/tone';
import { UserRecords } from '../shared/user-records';
import { buildToneInstructions } from './custom-persona';

/** The system prompt of the everyday chat, built anew for every message, which must already be in the transcript. */
export function buildSystemPrompt({ persona, permissions }: Partial<AiConfig>): string {
  const now = new Date();
  const records = new UserRecords(Store.load, now, permissions ?? DEFAULT_PERMISSIONS);
  const message = records.list('aiChatHistory').findLast(({ role }) => role === 'user')?.content ?? '';
  return systemPrompt({
    custom: persona === 'custom',
    instructions: trainedInstructions(Store.load('aiCustomPersona')),
    tone: buildToneInstructions(persona),
    digest: dataDigest(records, message, location.hash.slice(1) || 'welcome'),
    moment: momentLines(now),
    localTime: localDayAndTime(now),
    actions: ACTION_TEXTS,
    petLine: guarded(() => modules.LorwenPet?.buildStateLine() ?? ''),
  });
}
