import { byId, onClick } from '../../../base/dom/page/elements';
import { parseReply } from '../../../chat/actions/shared/reply';
import { detectEmotionSignal } from '../../../chat/context/shared/emotion';
import { STAYING } from '../../../chat/context/shared/staying';
import { chat, modelConfig } from '../../../chat/conversation/page/loaded-chat';
import { isEndpointComplete } from '../../../chat/models/shared/endpoint';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { modules, publish } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import type { Day, ReflectionAnswer, ReflectionPoint } from '../../../shell/store/shared/records';
import { onNightOver } from '../../../shell/ui/page/new-day';
import { showToast } from '../../../shell/ui/page/toast';
import {
  answerCheck,
  answered,
  firstWords,
  goingOn,
  type Heard,
  heardIn,
  pointsRequest,
  savedWords,
} from '../shared/guide-words';
import { parseReflectionList } from '../shared/point-list';
import { currentGuide, type Guide, setGuide } from './guide-state';
import {
  closeOldReflection,
  forgetUnfinished,
  keepUnfinished,
  newReflection,
  pausedAnswers,
} from './unfinished-reflection';

const CHECK_MS = 20_000;

/** A message of Lorwen's in the daily chat; gives its id. */
function say(text: string): string {
  // Without a model the chat shows how to set one up instead.
  if (byId('ai-chat-area')?.hidden) modules.refreshAIView?.(true);
  const { id, ts } = chat.addMessage('assistant', text);
  chat.appendBubble('assistant', text, ts, id);
  return id;
}

/** For what the user says next. */
function readyBox(): void {
  chat.updateAIInputState();
  chat.changePlaceholder();
  // Who has gone on to something else stays there.
  if (!document.activeElement?.matches('input, textarea, select')) byId('ai-input')?.focus({ preventScroll: true });
}

type Asking = Extract<Guide, { stage: 'asking' }>;

/** What the answers ask for besides. It waits for the end of the questions. */
let asides: Promise<Heard>[] = [];

/** Lorwen does it like anything else that she is asked for in the chat. */
async function takeUpAsides(): Promise<void> {
  const heard = await Promise.all(asides.splice(0));
  const texts = heard.flatMap(({ aside }) => aside || []);
  if (texts.length === 0) return;
  say('你刚才还顺口说了件事，我现在来办。');
  await modules.sendMessage?.(texts.join('\n'));
}

/** The newest message of the guide, which goes when the one before it was no answer. */
let asked = '';

function ask(guide: Asking, words: (question: string) => string = (question) => question): void {
  const { date, questions, answers } = guide;
  setGuide(guide);
  keepUnfinished({ date, answers: [...answers] });
  asked = say(words(questions[answers.length]!.text));
}

/** Asks the day's three questions, one after the other; pressed again, from the first one on. */
export function startDailyReflection(): void {
  const { ReflectionModule } = modules;
  if (currentGuide().stage === 'finishing') showToast(chat.sendRefusal(), 'info');
  else if (modules.LifeDesign?.isActive()) showToast('人生设计模式进行中，请先退出再开始每日一省', 'warning');
  else if (!ReflectionModule) showToast('每日一省模块未加载', 'error');
  else if (ReflectionModule.getReflectionByDate(ReflectionModule.getTodayDate()))
    say('今天的每日一省已经完成啦。你可以在「记录 → 每日一省」里查看。');
  else {
    const date = ReflectionModule.getTodayDate();
    const answers = pausedAnswers(date);
    chat.returnInterrupts();
    const questions = ReflectionModule.pickDailyQuestions(date);
    const guide = { stage: 'asking', date, questions, answers } as const;
    // Those that the disk didn't take.
    if (answers.length === questions.length) return void finishReflectionGuide(guide, Promise.resolve(true));
    ask(guide, answers.length > 0 ? goingOn : firstWords);
    readyBox();
  }
}

/** For who comes back on another day. */
function endOldReflection(): void {
  if (closeOldReflection()) say('上次的每日一省停在了半路，就先到那儿吧。想接着聊，随时点「每日一省」重新开始。');
}

/** What is answered so far stays, and the guide goes on there when it is opened again on the same day. */
export function endDailyReflection(): void {
  const guide = currentGuide();
  asides = [];
  if (guide.stage === 'asking') pause(guide.date, guide.answers);
}

function pause(date: Day, answers: readonly ReflectionAnswer[]): void {
  if (answers.length > 0) keepUnfinished({ date, answers: [...answers], isPaused: true });
  else forgetUnfinished();
  setGuide({ stage: 'idle' });
}

function leaveDailyReflection(): void {
  void takeUpAsides();
  endDailyReflection();
  readyBox();
  showToast('先放在这儿，今天想接着答，再点「每日一省」', 'info');
}

export function handleReflectionAnswer(answer: string): void {
  const guide = currentGuide();
  if (guide.stage !== 'asking') return;
  const place = guide.answers.length;
  const question = guide.questions[place]!;
  const heard = hear(question.text, answer);
  asides.push(heard);
  const isAnswer = heard.then((found) => found.isAnswer);
  const next = { ...guide, answers: [...guide.answers, answered(question, answer)] };
  if (next.answers.length === next.questions.length) return void finishReflectionGuide(next, isAnswer);
  ask(next);
  void isAnswer.then((isOne) => {
    const now = currentGuide();
    const isStillAsked = now.stage === 'asking' && now.questions === guide.questions && now.answers.length > place;
    if (!isOne && isStillAsked) goOnTalking(now, place);
  });
}

/**
 * Nobody but the model can tell; without one, or where its service won't hear of it, whatever comes is an answer, but for
 * words of despair: nobody gets the next question to those.
 */
async function hear(question: string, said: string): Promise<Heard> {
  const messages = [{ role: 'user', content: answerCheck(question, said) }] as const;
  const asked = { messages, temperature: 0, maxTokens: 200, timeoutMs: CHECK_MS };
  const reply = modules.backgroundModel?.() && (await modules.askBackgroundModel?.(asked).catch(() => ''));
  return reply ? heardIn(reply, said) : { isAnswer: detectEmotionSignal(said) !== 'distress', aside: '' };
}

/** Whoever has spoken of something else has left: that is a message to Lorwen like any other. */
function goOnTalking({ date, answers }: Asking, place: number): void {
  pause(date, answers.slice(0, place));
  chat.deleteMessages(new Set([asked]));
  if (isEndpointComplete(modelConfig())) void chat.answerNewest(answers.at(-1)!.answer).then(takeUpAsides);
  else say(STAYING);
}

/** Whatever goes wrong, the box can be used again, and the answers wait for the next time. */
async function finishReflectionGuide(guide: Asking, isAnswer: Promise<boolean>): Promise<void> {
  try {
    await storeReflection(guide, isAnswer);
  } finally {
    if (currentGuide().stage === 'finishing') {
      pause(guide.date, guide.answers);
      chat.removeTyping();
      chat.setInputDisabled(false);
    }
  }
}

/** Has the model find what went well and what fell short, and stores the day. With or without it, no answer is lost. */
async function storeReflection(guide: Asking, isAnswer: Promise<boolean>): Promise<void> {
  const { date, answers } = guide;
  const day = newReflection(date, answers);
  keepUnfinished({ date, answers: [...answers] });
  /** Whether the disk has it. */
  const save = async (reflectionList: ReflectionPoint[]): Promise<boolean> => {
    const isKept = await keeping(() => modules.ReflectionModule?.saveReflection({ ...day, reflectionList })).kept;
    if (isKept) forgetUnfinished();
    return isKept;
  };
  const saveAnswers = (): void => void save([]);
  setGuide({ stage: 'finishing' });
  window.addEventListener('beforeunload', saveAnswers);
  const hasModel = isEndpointComplete(modelConfig());
  if (hasModel) asked = say('今天的 3 个问题回答完啦，我来帮你整理一下反省要点...');
  chat.setInputDisabled(true);
  chat.appendTyping();
  const points = hasModel ? findPoints(answers).catch((error: unknown) => ({ reason: failureReason(error) })) : [];
  const [found, isLastOne] = await Promise.all([points, isAnswer]).finally(() =>
    window.removeEventListener('beforeunload', saveAnswers),
  );
  chat.removeTyping();
  if (!isLastOne) {
    chat.setInputDisabled(false);
    goOnTalking(guide, answers.length - 1);
    return;
  }
  const isKept = await save('reason' in found ? [] : found);
  if (!isKept) say('整理反省时出了点问题，回答也未能保存。请检查设置或稍后重试。');
  else if ('reason' in found)
    say('整理反省时出了点问题，但你的回答已保存。你可以稍后去「记录 → 每日一省」里手动补充。');
  else say(hasModel ? savedWords(found) : '今天的三个回答都记下了。');
  if ('reason' in found) showToast(`反省提炼失败：${found.reason}`, 'error');
  if (isKept) setGuide({ stage: 'idle' });
  else pause(date, answers);
  chat.setInputDisabled(false);
  readyBox();
  void takeUpAsides();
}

async function findPoints(answers: readonly ReflectionAnswer[]): Promise<ReflectionPoint[]> {
  const question = { role: 'user', content: pointsRequest(answers) } as const;
  const reply = (await modules.callAI?.([question], () => {})) ?? '';
  return parseReflectionList(parseReply(reply).text);
}

export function registerReflectionGuide(): void {
  publish('startDailyReflection', startDailyReflection);
  publish('handleReflectionAnswer', handleReflectionAnswer);
  publish('endDailyReflection', endDailyReflection);
  endOldReflection();
  onNightOver(endOldReflection);
  onClick('reflection-exit', leaveDailyReflection);
}
