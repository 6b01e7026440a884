import type { CallOptions } from '../../../chat/models/page/api';
import { modules } from '../../../shell/modules/page/modules';

/** The main model's reply to one message; rejects without a whole one: that must not replace what the user wrote. */
export async function askModel(text: string, options?: CallOptions & { systemPrompt?: string }): Promise<string> {
  if (!modules.callAI) throw new Error('AI 模块未加载');
  return modules.callAI([{ role: 'user', content: text }], () => {}, options);
}
