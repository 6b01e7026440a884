import { open } from 'node:fs/promises';
import { join } from 'node:path';
import { isPathInside } from '../../../../base/files/main/paths';

/** The shell lets a player begin in the middle of a file only under a scheme that was declared for it. */
export const MUSIC_SCHEME = 'lorwen-music';

/** Bytes. The player asks for the rest when it comes to a piece's end. */
const MAX_PIECE = 4 * 1024 * 1024;

/** Answers the player with the piece of a track that it asks for. */
export async function answerPlayer({ url, headers }: Request, folder: string): Promise<Response> {
  const path = join(folder, decodeURIComponent(new URL(url).pathname));
  const file = isPathInside(path, folder) ? await open(path).catch(() => null) : null;
  if (!file) return new Response(null, { status: 404 });
  try {
    const { size } = await file.stat();
    const range = /^bytes=(\d*)-(\d*)$/.exec(headers.get('Range') ?? '');
    const [start, end] = range ? pieceOf(range, size) : [0, size];
    if (start >= end) return new Response(null, { status: 416, headers: { 'Content-Range': `bytes */${size}` } });
    const piece = Buffer.alloc(end - start);
    await file.read(piece, 0, piece.length, start);
    const place: Record<string, string> = range ? { 'Content-Range': `bytes ${start}-${end - 1}/${size}` } : {};
    return new Response(piece, {
      status: range ? 206 : 200,
      headers: { 'Accept-Ranges': 'bytes', 'Content-Type': 'audio/mpeg', ...place },
    });
  } finally {
    await file.close();
  }
}

/** "bytes=100-199" asks for 100 bytes, "bytes=100-" for all from there, "bytes=-100" for the last ones. */
function pieceOf([, from, to]: RegExpExecArray, size: number): [start: number, end: number] {
  const start = from ? Number(from) : Math.max(0, size - Number(to || size));
  const end = from && to ? Number(to) + 1 : size;
  return [start, Math.min(end, size, start + MAX_PIECE)];
}
