import { byId, el } from '../../../../base/dom/page/elements';
import { onEnter } from '../../../../base/dom/page/keys';
import { forgetWords, say } from '../../../../base/dom/page/read-fields';
import type { OtherServices } from '../../../../shell/settings/page/other-services';
import type { ModelEndpointConfig } from '../../../../shell/store/shared/records';
import { isLocalAddress, serviceOf } from '../../shared/address';
import { trimEndpoint } from '../../shared/endpoint';
import type { Advice } from '../../shared/refused-for-good';

const ID = { baseUrl: 'base-url', apiKey: 'api-key', model: 'model' } as const;
type Field = keyof ModelEndpointConfig;
const FIELDS = Object.keys(ID) as Field[];

interface EndpointOptions {
  prefix: string;
  buttonId: string;
  /** Keeps what was typed for other services. */
  others: OtherServices;
}

/** The three fields of a model in one of the settings' forms; their ids begin alike. */
export class EndpointFields {
  /** Tests or saves what the fields hold; so does Enter in one of them. */
  readonly button: HTMLElement;
  /** The service that the key was typed for, and all that was; null while an address is being typed. */
  private typed: { service: string; endpoint: ModelEndpointConfig } | null = null;

  constructor(private readonly options: EndpointOptions) {
    this.button = byId(options.buttonId)!;
    for (const name of FIELDS) {
      this.input(name).addEventListener('input', () => this.advise(null));
      onEnter(this.input(name), () => this.button.click());
      // Before others hear of it: Enter, a test and the names of the models take what the fields hold.
      this.input(name).addEventListener(name === 'baseUrl' ? 'change' : 'input', () => this.own());
    }
    this.input('baseUrl').addEventListener('input', () => this.followAddress());
  }

  /** What the fields hold belongs to the service of their address. */
  private own(): void {
    const endpoint = this.read();
    const service = serviceOf(endpoint.baseUrl);
    this.typed = service ? { service, endpoint } : null;
  }

  /** A key stays behind with its service, and comes back with it. */
  private followAddress(): void {
    const service = serviceOf(this.read().baseUrl);
    const left = this.typed;
    if (left?.service === service) this.own();
    else if (left) {
      this.leave();
      this.input('apiKey').value = '';
      if (left.endpoint.apiKey) say(this.input('apiKey'), `刚才的 Key 是 ${left.service} 的，这里要另外填`);
    }
    const known = this.input('apiKey').value
      ? undefined
      : this.options.others.comeBack((one) => one.service === service);
    if (!known) return;
    forgetWords(this.input('apiKey').parentElement!);
    this.input('apiKey').value = known.apiKey;
    this.own();
  }

  /** Keeps what the fields hold until its service is chosen again. */
  leave(): void {
    const { typed } = this;
    this.typed = null;
    if (typed?.endpoint.apiKey || typed?.endpoint.model) this.options.others.leave(typed.service, typed.endpoint);
  }

  input(name: Field): HTMLInputElement {
    return byId(`${this.options.prefix}-${ID[name]}`, HTMLInputElement)!;
  }

  read(): ModelEndpointConfig {
    const texts = Object.fromEntries(FIELDS.map((name) => [name, this.input(name).value]));
    return trimEndpoint(texts);
  }

  show(endpoint: Partial<ModelEndpointConfig>): void {
    if (this.typed && this.typed.service !== serviceOf(endpoint.baseUrl ?? '')) this.leave();
    for (const name of FIELDS) {
      const text = endpoint[name] ?? '';
      if (this.input(name).value.trim() !== text) this.input(name).value = text;
    }
    this.own();
  }

  /** Shows what was typed for a service, else its usual address and model. */
  choose(fits: (baseUrl: string) => boolean, usual: Omit<ModelEndpointConfig, 'apiKey'>): void {
    // A key that was typed before any address is for the first one.
    const isSame = !this.typed || this.typed.service === serviceOf(usual.baseUrl);
    const { apiKey } = this.read();
    this.leave();
    const known = this.options.others.comeBack(({ baseUrl = '' }) => fits(baseUrl));
    this.show({ ...usual, apiKey: isSame ? apiKey : '', ...known });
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
