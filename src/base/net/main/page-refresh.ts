/** Pages that only lead on are far shorter. */
const MAX_BYTES = 16 * 1024;

/**
 * Looks whether a page without any text of its own leads on at once: search engines send their visitors on in this way.
 * `answer` takes the place of the response, whose beginning has been read.
 */
export async function findRefresh(response: Response): Promise<{ answer: Response; location: string | null }> {
  if (!response.ok || !response.body || !/^text\/html/i.test(response.headers.get('content-type') ?? ''))
    return { answer: response, location: null };
  const reader = response.body.getReader();
  const chunks: Uint8Array[] = [];
  let length = 0;
  let isWhole = false;
  while (!isWhole && length <= MAX_BYTES) {
    const { done, value } = await reader.read();
    if (value) chunks.push(value);
    length += value?.length ?? 0;
    isWhole = done;
  }
  const body = new ReadableStream<Uint8Array>(
    {
      async pull(stream) {
        const next = chunks.shift() ?? (isWhole ? undefined : (await reader.read()).value);
        if (next) stream.enqueue(next);
        else stream.close();
      },
      cancel: (reason) => reader.cancel(reason),
    },
    { highWaterMark: 0 },
  );
  const location = isWhole ? refreshOf(new TextDecoder().decode(Buffer.concat(chunks))) : null;
  const { status, statusText, headers, url } = response;
  const answer = new Response(body, { status, statusText, headers });
  return { answer: Object.defineProperty(answer, 'url', { value: url }), location };
}

function refreshOf(html: string): string | null {
  const tag = html.match(/<meta\b[^>]*>/gi)?.find((meta) => /http-equiv\s*=\s*["']?refresh\b/i.test(meta));
  const content = tag && /\bcontent\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s>]+))/i.exec(tag);
  const target = content && /^\s*0*(?:\.0*)?\s*[;,]\s*url\s*=\s*(.*)$/is.exec(content[1] ?? content[2] ?? content[3]!);
  if (!target) return null;
  const text = html.replace(/<(script|style|title|noscript)\b[\s\S]*?<\/\1\s*>|<!--[\s\S]*?-->|<[^>]*>/gi, '');
  const address = target[1]!.trim().replace(/^(["'])(.*?)\1?$/s, '$2');
  return text.trim() === '' && address ? address.replaceAll('&amp;', '&') : null;
}
