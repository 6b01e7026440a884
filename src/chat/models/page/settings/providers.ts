import { el } from '../../../../base/dom/page/elements';
import { PROVIDERS, type ProviderEntry } from '../../shared/providers';

export const providerOptions = (): HTMLOptionElement[] =>
  PROVIDERS.map(({ id, name }) => el('option', { value: id }, name));

/** An example that can't be taken for a name that is filled in. */
export const modelExample = ({ modelHint }: ProviderEntry, usual = ''): string =>
  modelHint ? `如 ${modelHint}` : usual;

export const keyHint = ({ needsKey }: ProviderEntry, usual: string): string =>
  needsKey ? usual : 'API Key（本地服务可留空）';
