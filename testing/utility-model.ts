/** A text, or all that the service sends; null: it is busy. */
export type UtilityAnswer = string | null | (() => Response);

/** Where background work finds a model: each question gets the next answer. */
export function scriptedUtility(answers: readonly UtilityAnswer[]) {
  const asked: string[] = [];
  const answer = async (_address: unknown, init?: RequestInit): Promise<Response> => {
    const { messages } = JSON.parse(String(init?.body)) as { messages: { content: string }[] };
    const text = answers[asked.length];
    asked.push(messages.at(-1)!.content);
    if (typeof text === 'function') return text();
    if (typeof text !== 'string') return new Response('busy', { status: 503 });
    const usage = { prompt_tokens: 1, completion_tokens: 2, total_tokens: 3 };
    return Response.json({ choices: [{ message: { content: text }, finish_reason: 'stop' }], usage });
  };
  const apiConfig = { baseUrl: 'http://localhost:1234', apiKey: '', model: 'small' };
  return { asked, call: { apiConfig, fetch: answer as typeof fetch } };
}
