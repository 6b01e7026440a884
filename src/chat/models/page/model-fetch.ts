import { randomText } from '../../../base/data/shared/ids';
import { errorMessage } from '../../../base/data/shared/objects';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { ModelQuestion } from '../../../shell/bridge/shared/types';

/** `fetch` for calls of the stored models. The main process asks: many services turn pages away. */
export const modelFetch: typeof fetch = async (address, { headers, body, signal } = {}) => {
  const { ipc } = bridge!;
  const id = randomText(12);
  const stop = (): void => ipc.send('model-stop', id);
  const heard = async <Answer>(answer: Promise<Answer>): Promise<Answer> => {
    try {
      const value = await answer;
      signal?.throwIfAborted();
      return value;
    } catch (error) {
      // As a page's own `fetch` says it.
      throw signal?.aborted ? signal.reason : new TypeError(errorMessage(error));
    }
  };

  // Settings that were saved right before leave first.
  await null;
  signal?.throwIfAborted();
  signal?.addEventListener('abort', stop, { once: true });
  const question = { url: address, headers, body } as ModelQuestion;
  const begun = await heard(ipc.invoke('model-ask', id, question));
  const bytes = new TextEncoder();
  const reply = new ReadableStream<Uint8Array>(
    {
      async pull(stream) {
        const piece = await heard(ipc.invoke('model-read', id));
        if (piece === null) stream.close();
        else stream.enqueue(bytes.encode(piece));
      },
      cancel: stop,
    },
    { highWaterMark: 0 },
  );
  return new Response(reply, begun!);
};
