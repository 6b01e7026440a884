import type { ModelEndpointConfig } from '../../../shell/store/shared/records';
import { baseOf, isHostOf } from './address';
import { ownBaseUrl } from './providers';

export interface ModelRequest {
  url: string;
  method: 'GET' | 'POST';
  headers: Record<string, string>;
  body?: string;
}

/** The chat and its settings take any address with "/anthropic" in it for one that speaks the Messages protocol. */
export const speaksAnthropic = (baseUrl: string): boolean => baseUrl.includes('/anthropic');

/** For whoever speaks only Chat Completions. Unknown services have them beside the Messages protocol. */
export function withoutAnthropic<Endpoint extends ModelEndpointConfig>(endpoint: Endpoint): Endpoint {
  const baseUrl = baseOf(endpoint.baseUrl);
  if (!speaksAnthropic(baseUrl)) return { ...endpoint, baseUrl };
  return { ...endpoint, baseUrl: ownBaseUrl(baseUrl) || baseUrl.replace(/\/anthropic(?=(?:\/v1)?$)/, '') };
}

export interface ModelCall {
  endpoint: ModelEndpointConfig;
  /** As Anthropic Messages instead of Chat Completions. */
  anthropic?: boolean;
  /** Messages, limits, tools and whatever else the service takes, all but the model. */
  body: object;
  /** The user wants the model to think. */
  thinks?: boolean;
  /** The provider's id, as the address tells it when missing. */
  provider?: string;
}

export function urlOf({ endpoint, anthropic }: Omit<ModelCall, 'body'>): string {
  const baseUrl = baseOf(endpoint.baseUrl);
  return anthropic ? `${baseUrl.replace(/\/v1$/, '')}/v1/messages` : `${baseUrl}/chat/completions`;
}

export function modelRequest(call: ModelCall): ModelRequest {
  const { endpoint, anthropic, body } = call;
  const { baseUrl, apiKey, model } = endpoint;
  const login: Record<string, string> = anthropic
    ? { 'x-api-key': plainKey(apiKey), 'anthropic-version': '2023-06-01' }
    : bearer(apiKey);
  return {
    url: urlOf(call),
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...login },
    body: withoutHalves(JSON.stringify({ model, ...(isHostOf(baseUrl, 'openai.com') ? forOpenAi(body) : body) })),
  };
}

/** Half an emoji, left where a text was cut, makes many services refuse the whole request. */
const withoutHalves = (json: string): string =>
  json.replace(/\\\\|\\ud[89a-f][\da-f]{2}/g, (part) => (part === '\\\\' ? part : '\uFFFD'));

/** OpenAI's thinking models refuse the fields that every other service knows. */
function forOpenAi({ max_tokens, temperature: _, ...rest }: { max_tokens?: number; temperature?: number }): object {
  return { max_completion_tokens: max_tokens, ...rest };
}

/** Keys copied from web pages may hold signs that nobody sees, and no header takes, or the word that goes before them. */
export const plainKey = (apiKey: string): string =>
  apiKey
    .normalize('NFKC')
    .replace(/^\s*bearer\s+/i, '')
    .replace(/[^!-~]/g, '');

/** A service on this computer may have no key. */
export const bearer = (apiKey: string): Record<string, string> =>
  apiKey ? { Authorization: `Bearer ${plainKey(apiKey)}` } : {};

/** For the names of a service's models. */
export function listRequest(endpoint: ModelEndpointConfig): ModelRequest {
  const { baseUrl, apiKey } = withoutAnthropic(endpoint);
  return { url: `${baseUrl}/models`, method: 'GET', headers: bearer(apiKey) };
}
