import { randomText } from '../../../base/data/shared/ids';
import { byId } from '../../../base/dom/page/elements';
import { isEndpointComplete } from '../../../chat/models/shared/endpoint';
import { failureReason } from '../../../chat/models/shared/failure-reason';
import { modules } from '../../../shell/modules/page/modules';
import { keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { Day, ReflectionAnswer, ReflectionPoint } from '../../../shell/store/shared/records';
import { showToast } from '../../../shell/ui/page/toast';
import { parseReflectionList } from '../shared/model-lists';
import { answered, firstWords, openReflection, pointsRequest, savedWords } from '../shared/reflection';
import { chat, modelConfig } from './chat';
import { modes } from './modes';

/** A message of Lorwen's in the daily chat. */
function say(text: string): void {
  // Without a model the chat shows how to set one up instead.
  if (byId('ai-chat-area')?.hidden) modules.refreshAIView?.(true);
  const { id, ts } = chat.addMessage('assistant', text);
  chat.appendBubble('assistant', text, ts, id);
}

/** For what the user says next. */
function readyBox(): void {
  chat.updateAIInputState();
  chat.changePlaceholder();
  // Who has gone on to something else stays there.
  if (!document.activeElement?.matches('input, textarea, select')) byId('ai-input')?.focus({ preventScroll: true });
}

/** Asks the day's three questions, one after the other; pressed again, from the first one on. */
export function startDailyReflection(): void {
  const { ReflectionModule } = modules;
  if (modes.guide.stage === 'finishing') showToast(chat.sendRefusal(), 'info');
  else if (modes.isDesigning) showToast('人生设计模式进行中，请先退出再开始每日一省', 'warning');
  else if (!ReflectionModule) showToast('每日一省模块未加载', 'error');
  else if (ReflectionModule.getReflectionByDate(ReflectionModule.getTodayDate()))
    say('今天的每日一省已经完成啦。你可以在「记录 → 每日一省」里查看。');
  else {
    const date = ReflectionModule.getTodayDate();
    const questions = ReflectionModule.pickDailyQuestions(date);
    chat.returnInterrupts();
    modes.guide = { stage: 'asking', date, questions, answers: [] };
    say(firstWords(questions[0]!.text));
    readyBox();
  }
}

/** Those that a restart has stopped on an earlier day: the next morning nobody's greeting is an answer. */
export function endOldReflection(): void {
  if (modes.guide.stage === 'idle' && openReflection(Store.load('aiChatHistory', [])))
    say('上次的每日一省停在了半路，就先到那儿吧。想接着聊，随时点「每日一省」重新开始。');
}

/** The questions are gone, and with them what they asked for. */
export function endDailyReflection(): void {
  if (modes.guide.stage === 'asking') modes.guide = { stage: 'idle' };
}

export function handleReflectionAnswer(answer: string): void {
  const { guide } = modes;
  if (guide.stage !== 'asking') return;
  const answers = [...guide.answers, answered(guide.questions[guide.answers.length]!, answer)];
  const next = guide.questions[answers.length];
  if (next) {
    modes.guide = { ...guide, answers };
    say(next.text);
  } else void finishReflectionGuide(guide.date, answers);
}

/** Has the model find what went well and what fell short, and stores the day. With or without it, no answer is lost. */
async function finishReflectionGuide(date: Day, answers: readonly ReflectionAnswer[]): Promise<void> {
  const day = { id: `reflection_${Date.now()}_${randomText(5)}`, date, qaList: [...answers] };
  /** Whether the disk has it. */
  const save = (reflectionList: ReflectionPoint[]): Promise<boolean> =>
    keeping(() => modules.ReflectionModule?.saveReflection({ ...day, reflectionList })).kept;
  const saveAnswers = (): void => void save([]);
  modes.guide = { stage: 'finishing' };
  window.addEventListener('beforeunload', saveAnswers);
  const hasModel = isEndpointComplete(modelConfig());
  if (hasModel) say('今天的 3 个问题回答完啦，我来帮你整理一下反省要点...');
  chat.setInputDisabled(true);
  chat.appendTyping();
  const found = hasModel ? await findPoints(answers).catch((error: unknown) => ({ reason: failureReason(error) })) : [];
  window.removeEventListener('beforeunload', saveAnswers);
  const isKept = await save('reason' in found ? [] : found);
  chat.removeTyping();
  if (!isKept) say('整理反省时出了点问题，回答也未能保存。请检查设置或稍后重试。');
  else if ('reason' in found)
    say('整理反省时出了点问题，但你的回答已保存。你可以稍后去「记录 → 每日一省」里手动补充。');
  else say(hasModel ? savedWords(found) : '今天的三个回答都记下了。');
  if ('reason' in found) showToast(`反省提炼失败：${found.reason}`, 'error');
  modes.guide = { stage: 'idle' };
  chat.setInputDisabled(false);
  readyBox();
}

async function findPoints(answers: readonly ReflectionAnswer[]): Promise<ReflectionPoint[]> {
  const question = { role: 'user', content: pointsRequest(answers) } as const;
  const systemPrompt = chat.buildSystemPrompt(modelConfig());
  const reply = (await modules.callAI?.([question], () => {}, { systemPrompt })) ?? '';
  return parseReflectionList(chat.parseReply(reply).text);
}
