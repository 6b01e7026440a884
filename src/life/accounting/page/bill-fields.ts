import { byId } from '../../../base/dom/page/elements';
import type { Field } from '../../../base/dom/page/fields';
import type { TransactionType } from '../shared/categories';
import type { TypeChoice } from './category-options';

/** A bill as it stands in the fields of a form. */
export interface Bill {
  type: TransactionType;
  category: string;
  amount: string;
  date: string;
  note: string;
}

/** The fields whose ids begin with `prefix`, for a form that reads and writes them. */
export function billFields(prefix: string, choice: () => TypeChoice) {
  const field = (name: string): Field => byId(`${prefix}-${name}`) as HTMLInputElement;
  return {
    read: (): Bill => ({
      type: choice().type,
      category: field('category').value,
      amount: field('amount').value,
      date: field('date').value,
      note: field('note').value.trim(),
    }),
    write({ type, category, ...texts }: Partial<Bill>): void {
      if (type) choice().choose(type);
      if (category !== undefined) choice().begin(category);
      for (const [name, text] of Object.entries(texts)) field(name).value = text;
    },
  };
}
