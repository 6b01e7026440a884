import { localDateStr } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import { parseReply } from '../../../chat/actions/shared/reply';
import { chat, modelConfig } from '../../../chat/conversation/page/loaded-chat';
import type { BlueprintChapter } from '../../../shell/store/shared/records';
import { parseInsightActions, type SaveMemory } from '../shared/insight-list';
import { INSIGHT_SYSTEM_PROMPT, insightPrompt } from '../shared/prompts';
import { designMode } from './design-state';
import { changeConversation, ldAssistantNotice } from './design-view';
import { sessionOf } from './stored-session';

const MAX_TOKENS = 1024;
/** Who has talked on for longer than this has other things in mind. */
const PATIENCE_MS = 20_000;
const QUESTION =
  '如果愿意，可以把这几条从蓝图里提炼的要点存进我的记忆，以后日常聊天我也记得你的方向（不存也完全没问题，随时能让我手动记）：';

let holdsSlot = false;
let card: HTMLElement | undefined;

/** Whoever comes and goes finds the question again until it is answered. */
export const keepingInsights = (draw: () => void): void => changeConversation(draw, card);

/** The daily chat doesn't wait for it. */
export function freeInsightSlot(isAnswered = false): void {
  if (!holdsSlot) return;
  holdsSlot = false;
  chat.removeTyping();
  chat.freeReplySlot(isAnswered);
}

/** Asks whether Lorwen may remember the most important things of a new blueprint. */
export async function ldOfferInsights(sessionId: string, chapters: readonly BlueprintChapter[]): Promise<void> {
  const until = Date.now() + PATIENCE_MS;
  while (designMode.isOn && chat.isReplying) await chat.nextIdle();
  if (Date.now() > until) return;
  if (designMode.isOn) {
    holdsSlot = true;
    chat.holdReplySlot(null);
    chat.appendTyping();
  }
  const insights = await findInsights(chapters);
  if (holdsSlot) chat.removeTyping();
  // Who has begun a new round has other things in mind.
  if (insights.length > 0 && sessionOf(sessionId)) {
    ldAssistantNotice(sessionId, QUESTION);
    card = chat.renderConfirmCard(insights);
  }
  freeInsightSlot(true);
}

async function findInsights(chapters: readonly BlueprintChapter[]): Promise<SaveMemory[]> {
  const question = { role: 'user', content: insightPrompt(chapters, localDateStr()) } as const;
  try {
    const options = { maxTokens: MAX_TOKENS };
    const raw = await chat.callAPIStream(modelConfig(), [question], INSIGHT_SYSTEM_PROMPT, () => {}, options);
    return parseInsightActions(parseReply(raw).text);
  } catch (error) {
    console.warn('[人生设计] 要点没有提炼出来:', errorMessage(error));
    return [];
  }
}
