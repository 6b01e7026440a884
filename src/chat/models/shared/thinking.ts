import type { JsonRecord } from '../../../base/data/shared/objects';
import { isHostOf } from './address';
import { DEFAULT_MODEL, normalizeModelName } from './model-names';
import type { ModelCall } from './model-request';
import { getProvider, inferProviderFromBaseUrl, type ThinkingMeta, TYPED_THINKING } from './providers';

const THINKING_BUDGET = 4096; // tokens

/** Names that DeepSeek had for its present model, and no longer takes. Relays still do. */
const OLD_NAMES = ['deepseek-chat', 'deepseek-reasoner'];

/** The call as its service takes it today: under the model's present name, and told whether to think. */
export function withThinking(call: ModelCall): ModelCall {
  const { endpoint, anthropic, body, provider = inferProviderFromBaseUrl(endpoint.baseUrl) } = call;
  const name = normalizeModelName(endpoint.model.trim());
  const isOld = isHostOf(endpoint.baseUrl, 'deepseek.com') && OLD_NAMES.includes(name);
  const thinks = call.thinks === true || (isOld && name === 'deepseek-reasoner');
  const meta = getProvider(isOld ? 'deepseek' : provider)?.thinking;
  return {
    ...call,
    endpoint: isOld ? { ...endpoint, model: DEFAULT_MODEL } : endpoint,
    thinks,
    // The Messages protocol has one way for all.
    body: { ...body, ...(meta && fieldsFor(anthropic ? TYPED_THINKING : meta, thinks)) },
  };
}

const fieldsFor = ({ field, value, offValue, budgetField }: ThinkingMeta, thinks: boolean): JsonRecord => ({
  [field]: thinks ? value : offValue,
  ...(thinks && budgetField && { [budgetField]: THINKING_BUDGET }),
});
