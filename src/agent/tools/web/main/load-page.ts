import { readLimited } from '../../../../base/net/shared/read-limited';
import { runJob } from '../../../../base/process/main/jobs';
import { extractPage } from './article-extractor';
import { type LoadedPage, MAX_PAGE_BYTES, readPage } from './read-page';

/** Larger pages are read beside the main process, so that the windows answer meanwhile. */
const LARGE = 100 * 1024;
const READ_MS = 30_000;

export async function loadPage(response: Response): Promise<LoadedPage> {
  const { bytes } = await readLimited(response, MAX_PAGE_BYTES);
  return { bytes, contentType: response.headers.get('content-type') ?? '' };
}

const READERS = { 'read-page': readPage, 'extract-article': extractPage };

type Reader = keyof typeof READERS;

/** Runs a reader on a page, where it disturbs nobody. */
export async function readBeside<R extends Reader>(
  name: R,
  page: Parameters<(typeof READERS)[R]>[0],
  signal?: AbortSignal,
): Promise<ReturnType<(typeof READERS)[R]>> {
  type Result = ReturnType<(typeof READERS)[R]>;
  if (page.bytes.length > LARGE) return (await runJob(name, page, { timeoutMs: READ_MS, signal })) as Result;
  return (READERS[name] as (page: LoadedPage) => unknown)(page) as Result;
}
