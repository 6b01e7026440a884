import { recordsOf } from '../../../../base/data/shared/objects';
import { el } from '../../../../base/dom/page/elements';
import { isAllowedAddress } from '../../shared/address';
import { isEndpointComplete } from '../../shared/endpoint';
import { bearer, speaksAnthropic } from '../../shared/model-request';
import type { EndpointFields } from './endpoint-fields';

const LIMIT_MS = 8000;

/**
 * Offers the provider's own names where one is typed: nobody knows them by heart. Asked for when a key has been typed
 * or is tested. At any other time, it may still be the key of the provider before.
 */
export function offerModelNames(fields: EndpointFields): void {
  const input = fields.input('model');
  const list = el('datalist', { id: `${input.id}-names` });
  input.after(list);
  input.setAttribute('list', list.id);

  let asked = '';
  const ask = async (): Promise<void> => {
    const { baseUrl, apiKey } = fields.read();
    const question = `${baseUrl} ${apiKey}`;
    if (question === asked || !isEndpointComplete({ baseUrl, apiKey, model: '?' })) return;
    asked = question;
    const names = await modelNames(baseUrl, apiKey);
    if (question !== asked) return;
    if (names.length === 0) asked = '';
    list.replaceChildren(...names.map((name) => el('option', { value: name })));
    if (names.length > 0 && document.activeElement === input && !input.value) openList(input);
  };
  fields.input('apiKey').addEventListener('change', () => void ask());
  fields.button.addEventListener('click', () => void ask());
}

/** Where a provider doesn't tell, the name is simply typed. */
async function modelNames(baseUrl: string, apiKey: string): Promise<string[]> {
  if (!isAllowedAddress(baseUrl) || speaksAnthropic(baseUrl)) return [];
  try {
    const url = `${baseUrl.replace(/\/+$/, '')}/models`;
    const response = await fetch(url, { headers: bearer(apiKey), signal: AbortSignal.timeout(LIMIT_MS) });
    const { data } = (await response.json()) as { data?: unknown };
    return recordsOf<{ id?: unknown }>(data).flatMap(({ id }) => (typeof id === 'string' ? [id] : []));
  } catch {
    return [];
  }
}

function openList(input: HTMLInputElement): void {
  try {
    input.showPicker();
  } catch {
    // Only shortly after a click or key press; the list opens by itself with the first letter.
  }
}
