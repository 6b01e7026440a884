/*
 * Passes a question to the main process and, when no service was reached, tells whether the
 * service or the network is missing.
 */
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { ServiceAnswer, ServiceQuestion } from '../../../../shell/bridge/shared/types';
import { isLocalAddress } from '../../shared/address';

/** Asks what the settings want to know of a service. Never rejects. */
export async function askService(question: ServiceQuestion): Promise<ServiceAnswer> {
  // Without a bridge this is undefined, after a failed call null; both go on as unreachable.
  const answer = await bridge?.ipc.invoke('service-ask', question).catch(() => null);
  if (answer && !('silence' in answer && answer.silence === 'unreachable')) return answer;
  const isLocal = 'endpoint' in question && isLocalAddress(question.endpoint.baseUrl);
  // A local service needs no network, so being offline doesn't explain its silence.
  return { ...answer, silence: navigator.onLine || isLocal ? 'unreachable' : 'offline' };
}
