import { isAllowedAddress, isLocalAddress } from '../../shared/address';
import type { TestOutcome } from '../../shared/connection-test';
import type { ModelRequest } from '../../shared/model-request';

const LIMIT_MS = 15_000;
const LOOK_LIMIT_MS = 5000;

/** Sends a request that the settings test something with. Never rejects. */
export async function ask({ url, ...request }: ModelRequest): Promise<TestOutcome> {
  if (!isAllowedAddress(url)) return { silence: 'address' };
  const signal = AbortSignal.timeout(LIMIT_MS);
  try {
    const response = await fetch(url, { ...request, signal });
    return { status: response.status, body: await response.text().catch(() => '') };
  } catch {
    if (signal.aborted) return { silence: 'timeout' };
    if (!navigator.onLine && !isLocalAddress(url)) return { silence: 'offline' };
    return { silence: (await answersAnything(url)) ? 'refused' : 'unreachable' };
  }
}

/** Such a request needs nobody's permission, carries no key, and tells only that somebody is there. */
function answersAnything(url: string): Promise<boolean> {
  const request = fetch(url, { mode: 'no-cors', credentials: 'omit', signal: AbortSignal.timeout(LOOK_LIMIT_MS) });
  return request.then(
    () => true,
    () => false,
  );
}
