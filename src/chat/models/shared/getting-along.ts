import { errorMessage, type JsonRecord, recordOf } from '../../../base/data/shared/objects';
import { ModelError } from './model-error';
import { type ModelCall, urlOf } from './model-request';
import { type Mend, mendOf } from './refusals';
import { withThinking } from './thinking';

/** What each service wants otherwise for a model, until the application ends. */
const known = new Map<string, readonly Mend[]>();

/**
 * Sends a question as its service takes it. What is refused is mended, each refusal once, and asked again at once; what
 * has helped is remembered. Rejects as `send` does.
 */
export async function gettingAlong<Answer>(
  question: ModelCall,
  send: (call: ModelCall & { body: JsonRecord }) => Promise<Answer>,
): Promise<Answer> {
  const call = withThinking(question);
  // Some callers write the model's name as the service does, others as the user does. Thinking has rules of its own.
  const service = `${urlOf(call)} ${call.endpoint.model.trim()} ${call.thinks === true}`.toLowerCase();
  let mends = known.get(service) ?? [];
  const tried = new Set(mends.map(({ name }) => name));
  for (let refusal = ''; ; ) {
    try {
      const answer = await send({ ...call, body: mended(call, mends) });
      remember(service, mends);
      return answer;
    } catch (error) {
      const words = wordsOf(error);
      // The same once more: what was changed last hasn't helped, and may have cost the model a tool.
      if (words === refusal) mends = mends.slice(0, -1);
      refusal = words;
      const mend = mendOf(error, mended(call, mends), tried);
      if (!mend) throw error;
      console.info(`[chat] 模型服务不接受（${errorMessage(error)}），换个方式再问：${mend.name}`);
      tried.add(mend.name);
      mends = [...mends, mend];
    }
  }
}

const mended = ({ body }: ModelCall, mends: readonly Mend[]): JsonRecord =>
  mends.reduce((sent, { apply }) => apply(sent), recordOf(body));

/** All that the service says, but for numbers, and what it calls the request by. */
const wordsOf = (error: unknown): string =>
  (error instanceof ModelError ? error.body : errorMessage(error)).replace(/\w*\d\w*/g, '');

/** Others may have learned something else meanwhile. */
function remember(service: string, mends: readonly Mend[]): void {
  const before = known.get(service) ?? [];
  const learned = mends.filter(({ name, isPassing }) => !isPassing && !before.some((mend) => mend.name === name));
  if (learned.length > 0) known.set(service, [...before, ...learned]);
}
