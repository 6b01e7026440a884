import { modules } from '../../../shell/modules/page/modules';
import { parseReply } from '../../actions/shared/reply';
import { buildSystemPrompt } from '../../context/page/prompt';
import { callAI, getAIConfig } from '../../models/page/model-client';

const TASK =
  '[系统指令：请根据用户最近的每日一省记录，生成一段不超过 300 字的用户画像摘要。只输出摘要文本，不要有任何解释。]';

/** The daily reflections have Lorwen draw a portrait of the user from them. */
export function answerReflections(): void {
  modules.ReflectionModule?.setReflectionAICallFn((prompt, done) => {
    const systemPrompt = `${buildSystemPrompt(getAIConfig())}\n\n${TASK}`;
    callAI([{ role: 'user', content: prompt }], () => {}, { systemPrompt }).then(
      (reply) => done(null, parseReply(reply).text),
      done,
    );
  });
}
