import { byId } from '../../../base/dom/page/elements';
import type { Measure, Measurements } from '../shared/body';

/** The forms for one day's measurements: quick entry and edit dialog. */
export type FormName = 'bs' | 'bs-edit';

const FIELDS = [
  ['weight', 'weight'],
  ['bodyFat', 'body-fat'],
  ['muscle', 'muscle'],
  ['waist', 'waist'],
] as const satisfies readonly (readonly [Measure, string])[];

export function fieldOf(form: FormName, name: string): HTMLInputElement {
  return byId(`${form}-${name}`, HTMLInputElement)!;
}

type MeasureTexts = Record<(typeof FIELDS)[number][1], string>;

/** What stands in the fields, by their names; a field that is left out gives no measure. */
export function measuresIn(texts: Partial<MeasureTexts>): Measurements {
  return Object.fromEntries(FIELDS.map(([measure, name]) => [measure, texts[name]?.trim()]));
}

export const textsOf = (values: Measurements): MeasureTexts =>
  Object.fromEntries(FIELDS.map(([measure, name]) => [name, String(values[measure] ?? '')])) as MeasureTexts;
