import { type BookedCall, bookCall } from '../../../chat/models/shared/costs';
import { Store } from '../../../shell/store/page/store';

const book = (key: 'agentCostStats' | 'chatCostStats', call: BookedCall): void =>
  void Store.save(key, bookCall(Store.load(key), call, Date.now()));

/** Of the pages' own calls. */
export const accumulateChatCost = (call: BookedCall): void => book('chatCostStats', call);

/** Of the agent's: its own turns, its sub-agents' and those of its background work. */
export const accumulateAgentCost = (call: BookedCall): void =>
  book('agentCostStats', { ...call, model: call.model || Store.load('aiConfig')?.model || '' });
