/*
 * Masks the messages, has them summed up, and turns the tokens in the summary back for the caller.
 * All messages share one Secrets, so a token from any of them can be revealed at the end.
 */
import { inWords } from '../../../base/data/shared/in-words';
import { adviceFor } from '../../../chat/models/shared/connection-test';
import type { InvokeChannels } from '../../../shell/bridge/shared/channels';
import { proxiedFetch } from '../../../shell/settings/main/proxy';
import type { MainContext } from '../../../shell/start/main/context';
import { stopWithAll } from './quitting';
import { Secrets } from './secrets';
import { summarize } from './summary';

type Summarize = InvokeChannels['agent-summarize'];

/** Sums up the earlier part of a conversation between tasks. What the user keeps from models is kept here, too. */
export async function summarizeTalk(
  context: MainContext,
  { apiConfig, messages }: Parameters<Summarize>[0],
): Promise<Awaited<ReturnType<Summarize>>> {
  // Without a task id the tokens are not kept for later. Nobody is asked: null is not the choice
  // to send as it is, so such rules count as not allowed to pass.
  const secrets = new Secrets(null, async () => null);
  const ending = new AbortController();
  const forget = stopWithAll(context, { stop: () => ending.abort() });
  let failure = '';
  try {
    const masked = await Promise.all(
      messages.map(async ({ role, content }) => ({ role, content: await secrets.mask(content) })),
    );
    const summary = await summarize(masked, apiConfig, {
      fetch: proxiedFetch(context),
      signal: ending.signal,
      // Called after each try, so the newest one decides which failure is told.
      book: ({ error, status }) => {
        const advice = status !== null && status >= 300 ? adviceFor({ status, body: error }, '') : null;
        failure = advice?.text ?? inWords(error);
      },
    });
    return summary ? { success: true, summary: secrets.reveal(summary) } : { success: false, error: failure };
  } finally {
    // Runs on failure, too, so that the stop handler does not outlive the call.
    forget();
  }
}
