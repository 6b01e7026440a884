import type { Field } from '../../../base/dom/page/fields';
import { KeptTyping } from './kept-typing';

/**
 * For texts that are sent off at once and leave their field with that, such as the name of a new category: what still
 * stands there is there again after a restart. `name`: no two calls share it.
 */
export function keepFields(name: string, fields: readonly Field[]): void {
  const kept = new KeptTyping<Record<string, unknown>>(name, () => {
    const texts = fields.map(({ value }, place) => [place, value] as const).filter(([, text]) => text.trim());
    return texts.length > 0 ? Object.fromEntries(texts) : undefined;
  });
  const typed = kept.last ?? {};
  for (const [place, field] of fields.entries()) {
    const text = typed[place];
    if (typeof text !== 'string' || field.value) continue;
    field.value = text;
    field.dispatchEvent(new Event('input', { bubbles: true }));
  }
  for (const field of fields)
    for (const type of ['input', 'keyup', 'blur']) field.addEventListener(type, () => kept.soon());
}
