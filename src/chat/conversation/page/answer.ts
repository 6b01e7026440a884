import { localDateStr } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import { scoreInWords } from '../../../life/knowledge/shared/feynman';
import { followUp, modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AiConfig, Ms } from '../../../shell/store/shared/records';
import { showToast } from '../../../shell/ui/page/toast';
import { newCard } from '../../actions/page/cards';
import { kindOf } from '../../actions/page/dispatcher';
import { renderInlineActions } from '../../actions/page/navigation-buttons';
import type { ChatAction } from '../../actions/shared/actions';
import { inOwnUnit } from '../../actions/shared/compared';
import { hasBrokenActions, parseReply, visibleText, withEnds, withMarkers } from '../../actions/shared/reply';
import { loadAgentTasks } from '../../context/page/agent-tasks';
import { saveEmotionLog } from '../../context/page/emotion-log';
import { getRecentHistory } from '../../context/page/history-window';
import { loadPersonaFile } from '../../context/page/persona';
import { maybeUpdateDailyUserProfile, postponeProfile } from '../../context/page/profile';
import { buildSystemPrompt } from '../../context/page/prompt';
import { detectEmotionSignal } from '../../context/shared/emotion';
import { mustStay, STAYING } from '../../context/shared/staying';
import type { ChatTurn } from '../../models/page/api';
import { callAPIStream, getAIConfig, UserStoppedError } from '../../models/page/model-client';
import { failureReason, isAboutSettings } from '../../models/shared/failure-reason';
import { BrokenOff } from '../../models/shared/model-error';
import { asksForDialogue } from '../../models/shared/own-turn';
import { isUnreadable } from '../../models/shared/refusals';
import { EMPTY_REPLY } from '../../models/shared/reply-reader';
import { claimsDeed, claimsWrite, isBooked, typedText, wantsEntry } from '../shared/entry-words';
import { END_EXPLANATION, EXPLANATION_NOTE, hiddenNotes, openCardNote } from '../shared/hidden-notes';
import { parseQuickInput } from '../shared/quick-input';
import { chatState } from './chat-state';
import { showFeeling } from './companion';
import { guidedTalk } from './guided-talk';
import { callOff, corrected, hasCardNearby, openLines, withCards } from './open-cards';
import { memoriesIn, offersIn, whyUnwritten, withReadableActions } from './readable-actions';
import { remember } from './remembering';
import { Reply } from './reply';
import { freeReplySlot, holdReplySlot } from './reply-slot';
import { findMessage, getChatHistory } from './transcript';
import { type ChatSearch, isSearchOn, runWebSearchForChat } from './web-search';

const MAX_TOKENS = 8192;
let current: Reply | null = null;

/** Before the page goes. */
export function keepUnfinishedReply(): void {
  current?.keepSoFar();
}

/** The application ended before a question had its answer, or behind one that had failed. */
export function offerUnanswered(): void {
  const newest = getChatHistory().at(-1);
  if (newest?.role !== 'user' || guidedTalk()) return;
  const { id, content } = newest;
  new Reply(id, content).fail('这句话还没有回复', () => void answer(content), false);
}

/**
 * Lets the model answer the newest message of the transcript, once the disk has that. Everything ends in the transcript
 * or in a notice.
 */
export async function answer(sent: string, kept?: Promise<boolean>): Promise<void> {
  const controller = new AbortController();
  const question = getChatHistory().findLast(({ role }) => role === 'user');
  holdReplySlot(controller, question?.id);
  const reply = new Reply(question?.id ?? '', sent);
  current = reply;
  reply.wait('Lorwen正在回复');
  modules.LorwenAvatar?.setEmotionForAI('thinking');
  // Some plans allow one request at a time.
  postponeProfile();
  let isAnswered = false;
  try {
    if ((await kept) === false) return reply.remove();
    const explanation = explanationUnderway();
    const typed = explanation && sent.includes(explanation) ? '' : typedText(sent);
    const { raw, search, ending } = await ask(typed, question?.ts, reply, controller, explanation);
    const hasLeft = explanation !== '' && typed !== '' && speaksOfElse(typed, raw);
    const claims = (hasLeft || !explanation) && onlyClaims(typed, raw);
    await conclude(reply, raw, { ending, search, claims });
    if (hasLeft) modules.KnowledgeFeynman?.endExercise();
    isAnswered = true;
  } catch (error) {
    if (question && !findMessage(question.id)) reply.remove();
    else await breakOff(reply, error);
  } finally {
    current = null;
    freeReplySlot(isAnswered);
  }
  // What it finds serves the next messages. One that waited for this reply is first.
  if (isAnswered && !chatState._aiStreaming) void maybeUpdateDailyUserProfile(getAIConfig() as AiConfig);
}

/**
 * The message that began the explanation of a knowledge card, while the conversation is about that; else "". It holds an
 * article, and explanations are no requests either.
 */
function explanationUnderway(): string {
  const begin = modules.KnowledgeFeynman?.activeMessage() ?? '';
  return begin && getChatHistory().some(({ content }) => content.includes(begin)) ? begin : '';
}

async function ask(
  typed: string,
  sentAt: Ms | undefined,
  reply: Reply,
  controller: AbortController,
  explanation: string,
): Promise<{ raw: string; search: ChatSearch | null; ending?: string }> {
  const config = getAIConfig() as AiConfig;
  // Edited outside the application, it counts from the next message on.
  await Promise.all([loadPersonaFile(true), loadAgentTasks()]);
  // An explanation asks for no search and no entry, and tells of no mood.
  const wish = explanation ? '' : typed;
  let search = await searchFor(wish, reply, controller.signal);
  saveEmotionLog(detectEmotionSignal(wish), sentAt);

  const explained = explanation && typed && EXPLANATION_NOTE;
  if (wish) callOff(wish);
  const open = wish ? openLines() : [];
  const notes = explained + hiddenNotes(wish, config.persona) + (open.length > 0 ? openCardNote(open) : '');
  const turns = getRecentHistory(withCards(getChatHistory()), explanation);
  const onChunk = (_piece: string, soFar: string): void => {
    chatState._aiLastStreamText = soFar;
    reply.grow();
  };
  let breach: BrokenOff | undefined;
  const onBroken = (why: BrokenOff): void => {
    breach = why;
  };
  const options = { controller, maxTokens: MAX_TOKENS, onBroken, endsAtSpeaker: !turns.some(asksForDialogue) };
  const say = (found: string, prompt: string): Promise<string> =>
    callAPIStream(config, withNotes(turns, notes + found), prompt, onChunk, options);
  const said = await say(search ? `\n\n${search.context}` : '', buildSystemPrompt(config)).catch((error) => {
    if (!isUnreadable(error) || chatState._aiLastStreamText) throw error;
    // What the service refuses may stand in the user's records, or on a page of the web.
    search = null;
    return say('', buildSystemPrompt(config, false));
  });
  if (breach && said === EMPTY_REPLY) throw breach;
  const raw = withOwnMarkers(said);
  if (breach) return { raw, search, ending: breach.message };
  const again = async (note: string): Promise<string> => {
    const talk: ChatTurn[] = [...withNotes(turns, notes), { role: 'assistant', content: said }];
    const question = [...talk, { role: 'user', content: note } as const];
    return withOwnMarkers(await callAPIStream(config, question, buildSystemPrompt(config), () => {}, options));
  };
  return { raw: await withReadableActions(raw, reply.asked, again), search };
}

/** A list that looks only like actions is code that the user has asked for. */
const withOwnMarkers = (raw: string): string => withMarkers(raw, (action) => kindOf(action) !== undefined);

/** "那明天呢" asks what the messages before it say. */
const MESSAGES_BEFORE = 3;

async function searchFor(typed: string, reply: Reply, signal: AbortSignal): Promise<ChatSearch | null> {
  if (!typed || !isSearchOn() || /@quick/i.test(typed)) return null;
  reply.wait('🌐 联网搜索中…');
  const before = getChatHistory().slice(-MESSAGES_BEFORE - 1, -1);
  const search = await runWebSearchForChat([...before, { role: 'user', content: typed }], signal).catch((error) => {
    console.warn('[chat] 联网搜索失败:', errorMessage(error));
    return null;
  });
  reply.wait('Lorwen正在回复');
  return search;
}

/** Behind the newest message of the user, for this request only. */
function withNotes(turns: ChatTurn[], notes: string): ChatTurn[] {
  const newest = turns.findLastIndex(({ role }) => role === 'user');
  return turns.map((turn, index) => (index === newest ? { ...turn, content: turn.content + notes } : turn));
}

interface Ending {
  /** Why it isn't whole; "" for whoever knows. What came whole of it is used all the same. */
  ending?: string | undefined;
  search?: ChatSearch | null;
  /** It says that it has written something, and hasn't. */
  claims?: boolean;
}

async function conclude(reply: Reply, raw: string, { ending, search, claims }: Ending): Promise<void> {
  const isWhole = ending === undefined;
  const { text, actions, emotionId } = parseReply(withEnds(raw));
  const memories = memoriesIn(actions);
  const unwritten = isWhole ? whyUnwritten(raw, reply.asked) : '';
  const words = typedText(reply.sent);
  const offered = offersIn(actions).map((action) => inOwnUnit(action, words, reply.asked));
  const offers = unwritten ? [] : corrected(words, offered, reply.id);
  const remembered = remember(memories, reply.asked, reply.message);
  const said = (isWhole ? text : visibleText(raw)) || (unwritten ? '' : wordless(offers, await remembered));
  const remark = unwritten ? `这件事还没有写进去：${unwritten}` : ending;
  const shown = scoreInWords(remark ? `${said}\n\n（${remark}）`.trim() : said);
  const card = { ...newCard(offers, reply.asked, hasBrokenActions(withEnds(raw))), words };
  reply.settle(shown, search?.sources, claims ? { ...card, claims: 'open' } : card);
  // The page draws the reply before it goes on.
  await new Promise((done) => setTimeout(done));

  // The reply is safe; none of these may take it for a failed one.
  showFeeling(shown, emotionId);
  followUp(() => isWhole && modules.KnowledgeFeynman?.onAssistantReply(said));
  followUp(() => renderInlineActions(shown));
}

/** In the midst of an explanation: the model says so, does what was asked, or only claims that it has. */
function speaksOfElse(typed: string, raw: string): boolean {
  const { text, actions } = parseReply(withEnds(raw));
  const says = actions?.some(({ type }) => type === END_EXPLANATION) ?? false;
  return says || offersIn(actions).length > 0 || (wantsEntry(typed) && claimsWrite(text, ''));
}

/** The user may take a reply in words alone for a record that was made. */
function onlyClaims(typed: string, raw: string): boolean {
  const whole = withEnds(raw);
  const { text, actions } = parseReply(whole);
  if (actions?.some(({ type }) => type !== END_EXPLANATION) || hasBrokenActions(whole)) return false;
  // A button's question is answered with what is in the books.
  if (!typed) return claimsDeed(text);
  // The reply itself claims nothing.
  if (!claimsWrite(text, '') && isBooked(typed, Store.load('transactions', []), localDateStr())) return false;
  const isNew = wantsEntry(typed) || parseQuickInput(typed, new Date()) !== null;
  return claimsWrite(text, typed) && (isNew || !hasCardNearby());
}

/**
 * What stands for a reply that was made of actions alone: models refuse a conversation with empty messages in it.
 * `remembered`: null for each memory that the disk has, or why it hasn't.
 */
function wordless(offers: ChatAction[], remembered: (string | null)[]): string {
  if (offers.length > 0) return '你看看，这样对吗？';
  if (remembered.length === 0) return EMPTY_REPLY;
  return remembered.includes(null) ? '好，我记住啦。' : `嗯，${remembered[0]}。`;
}

async function breakOff(reply: Reply, error: unknown): Promise<void> {
  modules.LorwenAvatar?.setEmotionForAI('error');
  const soFar = chatState._aiLastStreamText;
  const hasSome = visibleText(soFar) !== '' || parseReply(soFar).actions !== null;
  if (error instanceof UserStoppedError) {
    if (hasSome) await conclude(reply, soFar, { ending: '' });
    else reply.note('（已停止生成）');
    showToast('已停止', 'info');
    return;
  }
  if (!hasSome && mustStay(error, typedText(reply.sent))) {
    reply.settle(STAYING);
    showFeeling(STAYING, 'calm');
    return;
  }
  const reason = `请求失败：${failureReason(error)}`;
  if (!hasSome) {
    reply.fail(reason, () => void answer(reply.sent), isAboutSettings(error));
    showToast(reason, 'error');
    return;
  }
  const ending = error instanceof BrokenOff ? error.message : '';
  await conclude(reply, soFar, { ending: ending || '后面的没有收到' });
  showToast(ending || `网络中断，已保留已生成的部分（${reason}）`, 'warning');
}
