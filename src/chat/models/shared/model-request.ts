import type { ModelEndpointConfig } from '../../../shell/store/shared/records';

export interface ModelRequest {
  url: string;
  method: 'GET' | 'POST';
  headers: Record<string, string>;
  body?: string;
}

/** The chat and its settings take any address with "/anthropic" in it for one that speaks the Messages protocol. */
export const speaksAnthropic = (baseUrl: string): boolean => baseUrl.includes('/anthropic');

/** Sends `body` to a model: as Anthropic Messages, or as Chat Completions. */
export function modelRequest(
  { baseUrl, apiKey, model }: ModelEndpointConfig,
  anthropic: boolean,
  body: object,
): ModelRequest {
  const login: Record<string, string> = anthropic
    ? { 'x-api-key': apiKey, 'anthropic-version': '2023-06-01' }
    : bearer(apiKey);
  return {
    url: baseUrl.trim().replace(/\/+$/, '') + (anthropic ? '/messages' : '/chat/completions'),
    method: 'POST',
    headers: { 'Content-Type': 'application/json', ...login },
    body: JSON.stringify({ model, ...body }),
  };
}

/** A service on this computer may have no key. */
export const bearer = (apiKey: string): Record<string, string> => (apiKey ? { Authorization: `Bearer ${apiKey}` } : {});
