import { readLimited } from '../../../../base/net/shared/read-limited';
import { runJob } from '../../../../base/process/main/jobs';
import { type LoadedPage, MAX_PAGE_BYTES } from './read-page';

/** Larger pages are read beside the main process, so that the windows answer meanwhile. */
const LARGE = 100 * 1024;
const READ_MS = 30_000;

export async function loadPage(response: Response): Promise<LoadedPage & { cut: boolean }> {
  const { bytes, cut } = await readLimited(response, MAX_PAGE_BYTES);
  return { bytes, contentType: response.headers.get('content-type') ?? '', url: response.url, cut };
}

/** Reads a page here or, when it is large, as the job of that name. */
export async function readLoaded<P extends LoadedPage, R>(
  page: P,
  read: (page: P) => R,
  job: string,
  signal?: AbortSignal,
): Promise<R> {
  if (page.bytes.length <= LARGE) return read(page);
  return (await runJob(job, page, { timeoutMs: READ_MS, signal })) as R;
}
