import type { CallOptions } from '../../../chat/models/page/api';
import { modules } from '../../../shell/modules/page/modules';

const NO_TEXT = '（无回复）';

/** The main model's reply to one message. An empty one counts as a failure: it must not replace what the user wrote. */
export async function askModel(text: string, options?: CallOptions & { systemPrompt?: string }): Promise<string> {
  if (!modules.callAI) throw new Error('AI 模块未加载');
  const reply = await modules.callAI([{ role: 'user', content: text }], () => {}, options);
  if (!reply.trim() || reply === NO_TEXT) throw new Error('AI 没有回复');
  return reply;
}
