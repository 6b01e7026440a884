import { bridge } from '../../../../shell/bridge/page/bridge';
import { notDone } from '../../../../shell/bridge/shared/failures';
import { showToast } from '../../../../shell/ui/page/toast';
import { oldPartOf, summaryLine } from '../../shared/compacting';
import { costOf } from '../../shared/history';
import { estimateContext } from '../composer/context-ring';
import { conversation } from '../conversations/conversation';
import { apiConfigOf } from '../tasks/request';
import { tasks } from '../tasks/running-tasks';

/** The share of its tokens that a summary has to save. */
const GAIN = 0.3;

const say = (text: string): unknown => conversation.say('system', text);

/** Has a summary stand for the earlier part, when models are told of the conversation. On the page all of it stays. false: not while a task runs. */
export async function compact(): Promise<boolean> {
  if (tasks.isLocked) {
    showToast('Agent 执行中，请等待完成后再压缩', 'warning');
    return false;
  }
  if (conversation.messages.every(({ role }) => role === 'system')) say('对话为空，无需压缩。');
  else await tasks.prepare(summarize);
  return true;
}

async function summarize(): Promise<void> {
  const old = oldPartOf(conversation.entries);
  if (!old) return void say('对话还不长，没有需要压缩的。');
  showToast('正在整理前面的对话……');
  const { messages, until, tokens, counts } = old;
  const answer = await ask(messages);
  if (!answer.success) return void say(`这次没能压缩，对话保持原样：${answer.error}`);
  const { summary: text } = answer;
  if (costOf({ content: text }) > tokens * (1 - GAIN))
    return void say('前面的对话已经很精炼，压缩不会更短，保持原样。');
  conversation.say('system', summaryLine(counts), { meta: { summary: { text, until } } });
  estimateContext();
}

async function ask(messages: { role: 'user' | 'assistant'; content: string }[]) {
  try {
    return await bridge!.ipc.invoke('agent-summarize', { apiConfig: apiConfigOf(), messages });
  } catch (error) {
    return notDone(error);
  }
}
