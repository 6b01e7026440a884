import { modules } from '../../../shell/modules/page/modules';
import { parseReply } from '../../actions/shared/reply';
import { callAI } from '../../models/page/model-client';

/** The daily reflections have Lorwen draw a portrait of the user from them. */
export function answerReflections(): void {
  modules.ReflectionModule?.setReflectionAICallFn((prompt, done) => {
    callAI([{ role: 'user', content: prompt }], () => {}).then((reply) => done(null, parseReply(reply).text), done);
  });
}
