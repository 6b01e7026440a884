import { el } from '../../../../base/dom/page/elements';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import { isEndpointComplete } from '../../shared/endpoint';
import { namesIn } from '../../shared/model-list';
import { askService } from './ask-service';
import type { EndpointFields } from './endpoint-fields';

/**
 * Offers the provider's own names where one is typed: nobody knows them by heart. Asked for once its address and key
 * stand there.
 */
export function offerModelNames(fields: EndpointFields): void {
  const input = fields.input('model');
  const list = el('datalist', { id: `${input.id}-names` });
  input.after(list);
  input.setAttribute('list', list.id);

  let asked = '';
  const ask = async (): Promise<void> => {
    const endpoint = fields.read();
    const question = `${endpoint.baseUrl} ${endpoint.apiKey}`;
    if (question === asked) return;
    asked = question;
    list.replaceChildren();
    if (!isEndpointComplete({ ...endpoint, model: '?' })) return;
    const names = await modelNames(endpoint);
    if (question !== asked) return;
    if (names.length === 0) asked = '';
    list.replaceChildren(...names.map((name) => el('option', { value: name })));
    if (names.length > 0 && document.activeElement === input && !input.value) openList(input);
  };
  fields.input('apiKey').addEventListener('change', () => void ask());
  input.addEventListener('focus', () => void ask());
  fields.button.addEventListener('click', () => void ask());
}

/** Where a provider doesn't tell, the name is simply typed. */
async function modelNames(endpoint: ModelEndpointConfig): Promise<string[]> {
  const answer = await askService({ about: 'names', endpoint });
  return 'body' in answer ? namesIn(answer.body) : [];
}

function openList(input: HTMLInputElement): void {
  try {
    input.showPicker();
  } catch {
    // Only shortly after a click or key press; the list opens by itself with the first letter.
  }
}
