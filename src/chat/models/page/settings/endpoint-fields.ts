import { byId, el } from '../../../../base/dom/page/elements';
import { onEnter } from '../../../../base/dom/page/keys';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import { isLocalAddress } from '../../shared/address';
import { trimEndpoint } from '../../shared/endpoint';
import type { Advice } from '../../shared/refused-for-good';

const ID = { baseUrl: 'base-url', apiKey: 'api-key', model: 'model' } as const;
type Field = keyof ModelEndpointConfig;
const FIELDS = Object.keys(ID) as Field[];

/** The three fields of a model in one of the settings' forms; their ids begin alike. */
export class EndpointFields {
  /** Tests or saves what the fields hold; so does Enter in one of them. */
  readonly button: HTMLElement;

  constructor(
    private readonly prefix: string,
    buttonId: string,
  ) {
    this.button = byId(buttonId)!;
    for (const name of FIELDS) {
      this.input(name).addEventListener('input', () => this.advise(null));
      onEnter(this.input(name), () => this.button.click());
    }
  }

  input(name: Field): HTMLInputElement {
    return byId(`${this.prefix}-${ID[name]}`, HTMLInputElement)!;
  }

  read(): ModelEndpointConfig {
    const texts = Object.fromEntries(FIELDS.map((name) => [name, this.input(name).value]));
    return trimEndpoint(texts);
  }

  show(endpoint: Partial<ModelEndpointConfig>): void {
    for (const name of FIELDS) {
      const text = endpoint[name] ?? '';
      if (this.input(name).value.trim() !== text) this.input(name).value = text;
    }
  }

  /** Says under a field what to do about it, until something is typed or tested again. A blank one isn't to blame. */
  advise(advice: Advice | null): void {
    for (const name of FIELDS) {
      const input = this.input(name);
      const control = input.closest('.settings-control');
      const isMeant = advice?.field === name && input.value.trim() !== '';
      input.classList.toggle('error', isMeant);
      control?.querySelector('.hint.error')?.remove();
      if (isMeant) control?.append(el('span', { class: 'hint error', role: 'alert' }, advice.text));
    }
  }

  /** Leads to what is still missing. A service at home needs no key. */
  focusFirstBlank(): void {
    const endpoint = this.read();
    const needed = isLocalAddress(endpoint.baseUrl) ? FIELDS.filter((name) => name !== 'apiKey') : FIELDS;
    const blank = needed.find((name) => !endpoint[name]);
    if (blank) this.input(blank).focus();
  }
}
