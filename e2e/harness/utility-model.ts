/** Where background work finds a model: each question gets the next text; null: the service refuses it. */
export function scriptedUtility(answers: readonly (string | null)[]) {
  const asked: string[] = [];
  const answer = async (_address: unknown, init?: RequestInit): Promise<Response> => {
    const { messages } = JSON.parse(String(init?.body)) as { messages: { content: string }[] };
    const text = answers[asked.length];
    asked.push(messages.at(-1)!.content);
    if (typeof text !== 'string') return new Response('busy', { status: 503 });
    const usage = { prompt_tokens: 1, completion_tokens: 2, total_tokens: 3 };
    return Response.json({ choices: [{ message: { content: text }, finish_reason: 'stop' }], usage });
  };
  const apiConfig = { baseUrl: 'http://localhost:1234', apiKey: '', model: 'small' };
  return { asked, call: { apiConfig, fetch: answer as typeof fetch } };
}
