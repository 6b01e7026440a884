import { type BookedCall, bookCall } from '../../../chat/models/shared/costs';
import { Store } from '../../../shell/store/page/store';

/** Of the pages' own calls. What the main process calls, it books itself. */
export const accumulateChatCost = (call: BookedCall): void =>
  void Store.save('chatCostStats', bookCall(Store.load('chatCostStats'), call, Date.now()));
