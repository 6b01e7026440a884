import type { Agent, IncomingMessage } from 'node:http';
import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import type { UpdateSettings } from './settings';

const UPDATE_MAX_REDIRECTS = 5;
/** A connection without data for so long is given up; a body that keeps flowing may take its time. */
const UPDATE_SOCKET_IDLE_MS = 60_000;

/** A failure with the words in which the user hears of it. */
export class UpdateFailure extends Error {}

/** The update server can't be reached, which is nothing new to whoever is offline. */
export class UpdateUnreachable extends UpdateFailure {}

/** Tells a failure in the user's words; one that has them already keeps them. */
export function failingAs(what: string): (error: unknown) => never {
  return (error) => {
    throw error instanceof UpdateFailure ? error : new UpdateFailure(`${what}: ${inWords(errorMessage(error))}`);
  };
}

export const isTrusted = ({ protocol, host }: URL, { hosts }: UpdateSettings): boolean =>
  protocol === 'https:' && hosts.includes(host);

/** The settings, and the way through the user's proxy. */
export interface UpdateLine extends UpdateSettings {
  agentFor?(address: URL): Promise<Agent | undefined>;
  idleMs?: number;
}

async function request(address: URL, line: UpdateLine, whenIdle: string): Promise<IncomingMessage> {
  const { certificate: ca, idleMs: timeout = UPDATE_SOCKET_IDLE_MS } = line;
  const agent = await line.agentFor?.(address);
  // The start of the application does not wait for it.
  const { get } = await import('node:https');
  return new Promise((resolve, reject) => {
    let answer: IncomingMessage | undefined;
    const sent = get(address, { ca, timeout, agent }, (begun) => {
      answer = begun;
      resolve(begun);
    });
    sent.on('timeout', () => {
      // Whoever reads the body hears why it ends.
      answer?.destroy(new UpdateFailure(whenIdle));
      sent.destroy(new Error(whenIdle));
    });
    sent.on('error', reject);
  });
}

function redirectTarget(location: string, from: URL, settings: UpdateSettings): URL {
  if (!URL.canParse(location, from.href)) throw new UpdateFailure('更新重定向地址非法');
  const target = new URL(location, from);
  if (!isTrusted(target, settings)) throw new UpdateFailure('更新重定向目标不在信任白名单');
  return target;
}

/** The last answer behind an address. Redirects never leave the trusted hosts. */
export async function requestUpdate(start: URL, settings: UpdateLine, whenIdle: string): Promise<IncomingMessage> {
  let address = start;
  let answer = await request(address, settings, whenIdle);
  for (let left = UPDATE_MAX_REDIRECTS; [301, 302, 303, 307, 308].includes(answer.statusCode ?? 0); left--) {
    answer.resume();
    if (left === 0) throw new UpdateFailure('更新重定向次数过多');
    address = redirectTarget(answer.headers.location ?? '', address, settings);
    answer = await request(address, settings, '更新请求超时（60 秒无数据）').catch(failingAs('网络错误'));
  }
  return answer;
}
