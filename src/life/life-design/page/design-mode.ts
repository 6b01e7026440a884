/*
 * Runs the visits to the life design mode: entering, leaving, starting a new round, taking what
 * the user says and carrying out what a reply wants. Entering opens the session, switches the
 * conversation over and then goes on with a blueprint or with talk. What the user types goes
 * either to the blueprint run or to a model turn, whose actions come back to the dispatcher here.
 * The session lives in the store and is read again after waits, since it may be gone by then.
 */
import type { ChatAction } from '../../../chat/actions/shared/actions';
import { chat } from '../../../chat/conversation/page/loaded-chat';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { LifeDesignSession } from '../../../shell/store/shared/records';
import { withQuotes } from '../../../shell/ui/page/conversation/quotes';
import { showConfirm, showUnasked } from '../../../shell/ui/page/dialogs';
import { Router } from '../../../shell/ui/page/router';
import { showToast } from '../../../shell/ui/page/toast';
import { goingOnNotice, OPENING, welcomeBack } from '../shared/prompts';
import { asksToGoOn, doubtBeforeBlueprint, isInterrupted, messagesOf, writtenChapters } from '../shared/session';
import { dropBlueprintRun, isBlueprintUnderway, runLifeDesignBlueprint, showBlueprintRun } from './blueprint-run';
import { designMode } from './design-state';
import { ldModelTurn, type TurnOptions } from './design-turn';
import { dropCardsAside, ldAssistantNotice, renderLifeDesignMessages, setLifeDesignUI } from './design-view';
import { openEntryMenu } from './entry-menu';
import { freeInsightSlot, keepingInsights } from './insights';
import { addToSession, openSession, sessionOf, storedBlueprints, storedSession } from './stored-session';

/** The closing words can be read before the conversation changes. */
const READING_MS = 800;
/** A round with more messages isn't thrown away unasked. */
const FEW_MESSAGES = 4;

/** Counts the visits: what a reply wanted to end may have ended already. */
let visit = 0;

/** Whether the mode can begin; says why not. */
function isReady(): boolean {
  if (modules.guidedTalk?.()) showToast('先答完每日一省的三个问题，再来开始人生设计', 'warning');
  else if (!chat.isConfigured()) {
    showToast('请先在设置页配置 AI，才能开始人生设计', 'warning');
    Router.navigateTo('settings', 'models');
  } else return true;
  return false;
}

function isReachable(): boolean {
  const refusal = chat.sendRefusal();
  if (refusal) showToast(refusal, 'warning');
  return !refusal;
}

/** Opens the session in the place of the daily chat. A reply that is still coming there is stopped first. */
export async function enterLifeDesign(): Promise<void> {
  // Asked again after the old reply has ended, because the mode, the settings or the guided talk
  // may have changed during the wait.
  const mayEnter = (): boolean => !designMode.isOn && isReady() && isReachable();
  if (!mayEnter()) return;
  if (chat.isReplying) {
    await chat.endReply();
    if (!mayEnter()) return;
  }
  const session = openSession();
  clearComposer();
  visit++;
  setLifeDesignUI(true);
  keepingInsights(() => renderLifeDesignMessages(session));
  // Comes last, as a run that is underway shows itself only while the mode is on. It isn't
  // awaited: entering is done before the first reply is.
  void goOn(session);
}

/** Quotes and queued texts belong to the conversation that they were meant for. */
function clearComposer(): void {
  chat.returnInterrupts();
  chat.takeQuotes();
}

async function goOn(session: LifeDesignSession): Promise<void> {
  if (isBlueprintUnderway()) showBlueprintRun();
  else if (isInterrupted(session) && writtenChapters(session).length > 0) {
    ldAssistantNotice(session.id, goingOnNotice(session));
    await runLifeDesignBlueprint();
  } else await converse(session, { instruction: messagesOf(session).length > 0 ? welcomeBack(session) : OPENING });
}

export function exitLifeDesign(tellsUser = false): void {
  // Makes the call harmless while the mode is off, which starting a new round relies on.
  if (!designMode.isOn) return;
  clearComposer();
  chat.stopAIStream();
  setLifeDesignUI(false);
  freeInsightSlot();
  keepingInsights(() => modules.refreshAIView?.());
  if (tellsUser) showToast('已回到日常聊天', 'info');
}

/** The button "人生设计" beside the chat. */
export async function ldSidebarClick(): Promise<void> {
  if (designMode.isOn) exitLifeDesign(true);
  else if (isRoundOver() || storedBlueprints().length > 0) openEntryMenu(isRoundOver());
  else await enterLifeDesign();
}

const isRoundOver = (): boolean => storedSession()?.stage === 'done';

export async function ldStartNewRound(): Promise<void> {
  // While the mode is on, readiness was already checked on entering.
  if (!designMode.isOn && !isReady()) return;
  const question = '重新开始会清掉当前这轮设计对话（已存档的蓝图不受影响，随时可回看），确定吗？';
  // Four messages go without a question, five ask first.
  const isLong = messagesOf(storedSession()).length > FEW_MESSAGES;
  if (isLong && !(await showConfirm(question, '重新开始一轮设计'))) return;
  // The run goes first: once aborted it finds no session and writes no further chapter into the
  // one that is cleared below. Only when the store has let go of the old session is a new one
  // entered; otherwise the user stays outside the mode.
  dropBlueprintRun();
  exitLifeDesign();
  dropCardsAside();
  if (await Store.invalidate('lifeDesignSession')) await enterLifeDesign();
  else showToast('没能开始新的一轮，请再试一次', 'error');
}

/** What the user says in the mode, and the reply. */
export async function handleLifeDesignInput(text: string): Promise<void> {
  if (!text.trim()) return;
  if (chat.isReplying) {
    chat.queueAIInterrupt(text);
    return;
  }
  if (!isReachable()) return;
  const session = storedSession();
  if (!session) {
    exitLifeDesign();
    chat.giveMessageBack(text);
    return;
  }
  // Taken only after the checks above, so that a refused or queued text leaves the quotes where
  // they are.
  const quoted = chat.takeQuotes();
  const content = withQuotes(text, quoted);
  const bubble = chat.appendBubble('user', content);
  // The reply starts without waiting for the disk; the turn gets the promise and asks the model
  // nothing if it turns out false.
  const { kept } = keeping(() => addToSession(session.id, { role: 'user', content }));
  if (isInterrupted(session) && asksToGoOn(text)) await runLifeDesignBlueprint();
  else await converse(storedSession()!, { kept });
  if (await kept) return;
  // The text wasn't stored, so its bubble goes and the user gets text and quotes back to send
  // again.
  bubble?.remove();
  chat.giveMessageBack(text, quoted);
}

function converse(session: LifeDesignSession, turn: TurnOptions): Promise<void> {
  return ldModelTurn(session, (actions) => ldDispatchActions(session.id, actions), turn);
}

/** Models like to announce the blueprint after the first answer, and once more when it is written. */
async function beginBlueprint(sessionId: string): Promise<void> {
  const session = sessionOf(sessionId);
  const doubt = session && doubtBeforeBlueprint(session);
  // Without a doubt nobody is asked. The session is looked up once more below because it may be
  // dropped while the question is open.
  const isWanted = !doubt || (await showUnasked(doubt, '人生设计蓝图'));
  if (!isWanted) ldAssistantNotice(sessionId, '好，蓝图先不写，我们接着聊。');
  else if (sessionOf(sessionId)) await runLifeDesignBlueprint();
}

/** The few things that a reply can want here. */
function ldDispatchActions(sessionId: string, actions: readonly ChatAction[]): void {
  // Held for the timer below: if the user leaves and comes back within the delay, visit has gone
  // from 3 to 4, say, and the old wish to exit no longer ends the new visit.
  const now = visit;
  const memories = actions.filter(({ type }) => type === 'save_memory');
  for (const { type } of actions) {
    if (type === 'exit_life_design') setTimeout(() => now === visit && exitLifeDesign(true), READING_MS);
    else if (type === 'start_life_blueprint') setTimeout(() => void beginBlueprint(sessionId), READING_MS);
    else if (type !== 'save_memory') console.warn('[人生设计] 不处理的操作:', type);
  }
  // All memories of one reply go on one card, and they don't wait for the reading time.
  chat.renderConfirmCard(memories);
}
