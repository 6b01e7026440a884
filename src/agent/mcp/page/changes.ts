import { Listeners } from '../../../base/data/shared/listeners';
import { errorMessage } from '../../../base/data/shared/objects';
import type { Say } from '../../../shell/settings/page/status-line';

interface Answer {
  ok: boolean;
  message?: string;
  error?: string;
}

/** The page tells of servers in three lists. */
export const serversChanged = new Listeners<[]>();

/** Says what came of a change that the main process was asked for, in its own words where it has some. */
export async function reportChange(
  request: Promise<Answer>,
  say: Say,
  words: { done: string; failed: string },
): Promise<boolean> {
  try {
    const { ok, message, error } = await request;
    if (ok) say('success', message || words.done);
    else say('error', error || message || words.failed);
    if (ok) serversChanged.emit();
    return ok;
  } catch (error) {
    say('error', `${words.failed}：${errorMessage(error)}`);
    return false;
  }
}
