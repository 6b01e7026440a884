/*
 * Carries out one model turn of the life design conversation: it holds the reply slot, streams the
 * answer into a bubble, stores it in the session and hands its actions to the caller. A Reply
 * object keeps the text so far, so that a stop, an error or a closing window can still store it.
 * After a complete answer without the start action, a second, small question to a background model
 * may find that the text promised the blueprint, and the action is then supplied.
 */
import { localDayAndTime } from '../../../base/data/shared/dates';
import { recordOf } from '../../../base/data/shared/objects';
import type { ChatAction } from '../../../chat/actions/shared/actions';
import { hasBrokenActions, parseReply, visibleText, withEnds } from '../../../chat/actions/shared/reply';
import { mustStay, STAYING } from '../../../chat/context/shared/staying';
import { chat, modelConfig } from '../../../chat/conversation/page/loaded-chat';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { BrokenOff, leftOff } from '../../../chat/models/shared/model-error';
import { EMPTY_REPLY } from '../../../chat/models/shared/reply-reader';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AiConfig, LifeDesignSession } from '../../../shell/store/shared/records';
import { showToast } from '../../../shell/ui/page/toast';
import { mayPromise, promiseCheck, saysPromised } from '../shared/promise';
import { designerSystemPrompt, turnMessages } from '../shared/prompts';
import { messagesOf, newMessageId } from '../shared/session';
import { ComingText } from './design-view';
import { addToSession, sessionOf } from './stored-session';

const LD_TURN_MAX_TOKENS = 4096;
const CHECK_MS = 20_000;
/**
 * Serves both to recognise the action in a reply and to supply it when it was forgotten.
 */
const START: ChatAction = { type: 'start_life_blueprint' };

function buildLifeDesignSystemPrompt({ persona }: AiConfig): string {
  const user = recordOf(Store.load('userData'));
  return designerSystemPrompt({
    tone: chat.buildToneInstructions(persona),
    moment: `当前时间：${localDayAndTime(new Date())}`,
    facts: chat.buildUserFactLines(user),
    rules: chat.buildUserRuleLines(user),
    taught: chat.buildTaughtRules(persona),
  });
}

export interface TurnOptions {
  /** For the model alone. */
  instruction?: string;
  /** Whether the disk has what the user said: otherwise nothing is asked. */
  kept?: Promise<boolean>;
}

/**
 * One reply to what the session holds. `act` gets what the reply wants done. Whatever happens ends in the session or in a
 * notice.
 */
export async function ldModelTurn(
  session: LifeDesignSession,
  act: (actions: readonly ChatAction[]) => void,
  { instruction, kept }: TurnOptions,
): Promise<void> {
  const controller = new AbortController();
  chat.holdReplySlot(controller);
  modules.LorwenAvatar?.setEmotionForAI('thinking');
  const reply = new Reply(session.id);
  let isAnswered = false;
  try {
    // Only false ends the turn; undefined means that there was nothing to store. The return still
    // passes through finally, which frees the slot.
    if ((await kept) === false) return reply.remove();
    const raw = withEnds(await ask(session, instruction, controller, reply));
    const { text, actions, emotionId } = parseReply(raw);
    reply.settle(text);
    isAnswered = true;
    chat.showFeeling(text, emotionId);
    followUp(() => act(actions ?? []));
    // Not awaited, so the slot is freed while the check still runs. A reply that has the start
    // action skips it, or the blueprint would be asked for twice.
    if (!actions?.some(({ type }) => type === START.type)) void keepWord(text, raw, act);
  } catch (error) {
    modules.LorwenAvatar?.setEmotionForAI('error');
    // A stop by the user also arrives here as an error; the signal tells the two apart.
    if (controller.signal.aborted) reply.stop();
    else reply.fail(error);
  } finally {
    reply.end();
    chat.freeReplySlot(isAnswered);
  }
}

/** Models forget the marker without which nobody writes what they have just announced. */
async function keepWord(text: string, raw: string, act: (actions: readonly ChatAction[]) => void): Promise<void> {
  const messages = [{ role: 'user', content: promiseCheck(text) }] as const;
  const question = { messages, temperature: 0, maxTokens: 200, timeoutMs: CHECK_MS };
  // The local test comes first, so the background model is asked only about texts that pass it. A
  // failed or absent model counts as an empty answer.
  const isPromised =
    mayPromise(text) && saysPromised((await modules.askBackgroundModel?.(question).catch(() => '')) ?? '');
  if (isPromised) act([START]);
  else if (hasBrokenActions(raw)) showToast('⚠️ 刚才说好的事没有真的开始，请再说一次', 'warning');
}

async function ask(
  session: LifeDesignSession,
  instruction: string | undefined,
  controller: AbortController,
  reply: Reply,
): Promise<string> {
  await chat.loadPersonaFile(true);
  const config = modelConfig();
  let breach: BrokenOff | undefined;
  // Only noted here and thrown after the stream has returned. By then the reply holds the text
  // that came, which the failure path keeps.
  const onBroken = (why: BrokenOff): void => {
    breach = why;
  };
  const options = { controller, maxTokens: LD_TURN_MAX_TOKENS, onBroken, endsAtSpeaker: true };
  // Passes on the whole text so far, not the piece, so each update replaces the one before.
  const onChunk = (_piece: string, soFar: string): void => reply.grow(visibleText(soFar));
  const turns = turnMessages(session, instruction);
  const raw = await chat.callAPIStream(config, turns, buildLifeDesignSystemPrompt(config), onChunk, options);
  if (breach || raw === EMPTY_REPLY) throw breach ?? new BrokenOff('empty');
  return raw;
}

/** What Lorwen answers, in the session and, while somebody is there, in the conversation. */
class Reply {
  private readonly shown = new ComingText();
  /**
   * The same id goes with every store of this reply, whether the partial text or the final one.
   */
  private readonly id = newMessageId();
  private soFar = '';

  constructor(private readonly sessionId: string) {
    // Fields are set before the constructor body runs, so the arrow function declared further down
    // already exists. It has to be this one reference, or end() couldn't remove the listener.
    window.addEventListener('beforeunload', this.keepSoFar);
  }

  grow(soFar: string): void {
    this.soFar = soFar;
    this.shown.update(soFar);
  }

  settle(text: string): void {
    this.store(text);
    // Some replies are made of actions alone.
    if (text) this.shown.finish(text);
    else this.shown.remove();
  }

  remove(): void {
    this.shown.remove();
    modules.LorwenAvatar?.setEmotionForAI('idle');
  }

  stop(): void {
    this.keepSoFar();
    // Partial text stays as an answer; without any, a note takes its place and nothing goes into
    // the session.
    if (this.soFar) this.shown.finish(this.soFar);
    else this.shown.note('（已停止生成）');
    showToast('已停止', 'info');
  }

  /** What was said stays. Why no more came is no word of Lorwen's. */
  fail(error: unknown): void {
    // The user's last message helps decide whether a fixed answer must stand in for the missing
    // one. This applies only while nothing has been said; text that has begun is kept and marked
    // as left off instead.
    const said = messagesOf(sessionOf(this.sessionId)).findLast(({ role }) => role === 'user');
    if (!this.soFar && mustStay(error, said?.content ?? '')) {
      this.settle(STAYING);
      chat.showFeeling(STAYING, 'calm');
      return;
    }
    const reason = failureReason(error);
    if (this.soFar) this.settle(leftOff(this.soFar, error));
    else this.shown.note(`（这一轮出了点问题：${reason}。你可以把刚才的话再说一遍，或点「退出设计」回到日常聊天。）`);
    showToast(`人生设计对话请求失败：${reason}`, 'error');
  }

  end(): void {
    // Without this, each finished reply would stay registered and store its text again when the
    // window closes.
    window.removeEventListener('beforeunload', this.keepSoFar);
  }

  /** A closed window takes no words away. */
  private readonly keepSoFar = (): void => this.store(this.soFar);

  private store(text: string): void {
    // An empty text never becomes a message, so a reply of actions alone leaves none behind.
    if (text) addToSession(this.sessionId, { id: this.id, role: 'assistant', content: text });
  }
}
