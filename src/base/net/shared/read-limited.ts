/** Reads a body up to a limit; what lies behind it is never loaded. */
export async function readLimited(response: Response, maxBytes: number): Promise<{ bytes: Uint8Array; cut: boolean }> {
  const chunks: Uint8Array[] = [];
  let length = 0;
  const reader = response.body?.getReader();
  for (let block = await reader?.read(); block && !block.done; block = await reader?.read()) {
    chunks.push(block.value);
    length += block.value.length;
    if (length <= maxBytes) continue;
    await reader?.cancel();
    break;
  }
  const bytes = new Uint8Array(Math.min(length, maxBytes));
  let at = 0;
  for (const chunk of chunks) {
    bytes.set(chunk.subarray(0, bytes.length - at), at);
    at += chunk.length;
  }
  return { bytes, cut: length > maxBytes };
}
