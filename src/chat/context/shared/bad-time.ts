import { DAY_MS } from '../../../base/data/shared/dates';
import type { ChatMessage } from '../../../shell/store/shared/records';
import { detectEmotionSignal } from './emotion';

/** A talk begins anew after such a pause. */
const PAUSE_MS = DAY_MS / 2;
const LONG_AWAY_MS = 2 * DAY_MS;

/** One too many costs a reminder at most. */
const HARD_TIMES =
  /生病|病了|发[烧热]|感冒|咳嗽|[胃肚头牙腰腿背嗓心]子?[^，。！？\s]{0,4}[疼痛]|住院|手术|医院|急诊|确诊|难受|去世|过世|走了|分手|离婚|[和跟].{1,8}分了|吵架|失业|被裁|哭/;

/**
 * Whether her own needs, check-ins and budgets would come at the wrong time: somebody is sad or ill, or back after days.
 * The newest message of the history is the one to be answered.
 */
export function isBadTime(history: readonly ChatMessage[], now: Date): boolean {
  const said = history.filter(({ role }) => role === 'user');
  const ago = ({ ts }: ChatMessage): number => now.getTime() - ts;
  const before = said.findLast((message) => ago(message) > PAUSE_MS);
  if (before && ago(before) >= LONG_AWAY_MS) return true;
  return said.some(
    (message) =>
      ago(message) < DAY_MS && (detectEmotionSignal(message.content) !== 'neutral' || HARD_TIMES.test(message.content)),
  );
}
