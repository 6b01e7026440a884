import type { Field } from '../../../base/dom/page/fields';
import { Autosave } from './autosave';
import { findFormDraft, keepFormDraft } from './form-drafts';

/**
 * For texts that are sent off at once and leave their field with that, such as the name of a new category: what still
 * stands there is there again after a restart. `name`: no two calls share it.
 */
export function keepFields(name: string, fields: readonly Field[]): void {
  const typed = findFormDraft(name, '')?.typed ?? {};
  for (const [place, field] of fields.entries()) {
    const text = typed[place];
    if (typeof text !== 'string' || field.value) continue;
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }
  const autosave = new Autosave(() => {
    const texts = fields.map(({ value }, place) => [place, value] as const).filter(([, text]) => text.trim());
    keepFormDraft(name, '', texts.length > 0 ? { typed: Object.fromEntries(texts), seen: {} } : undefined);
  });
  for (const field of fields)
    for (const type of ['input', 'keyup', 'blur']) field.addEventListener(type, () => autosave.soon());
}
