import { byId } from '../../../base/dom/page/elements';
import { numericFilter } from '../../../base/dom/page/fields';
import type { Measure, Measurements } from '../shared/body';

/** The forms for one day's measurements: quick entry and edit dialog. */
type FormName = 'bs' | 'bs-edit';

const FIELDS: readonly (readonly [Measure, string])[] = [
  ['weight', 'weight'],
  ['bodyFat', 'body-fat'],
  ['muscle', 'muscle'],
  ['waist', 'waist'],
];

export function fieldOf(form: FormName, name: string): HTMLInputElement {
  return byId(`${form}-${name}`, HTMLInputElement)!;
}

export function readMeasures(form: FormName): Measurements {
  return Object.fromEntries(FIELDS.map(([measure, name]) => [measure, fieldOf(form, name).value.trim()]));
}

export function fillMeasures(form: FormName, values: Measurements): void {
  for (const [measure, name] of FIELDS) fieldOf(form, name).value = String(values[measure] ?? '');
}

export function measureFields(form: FormName): HTMLInputElement[] {
  return FIELDS.map(([, name]) => fieldOf(form, name));
}

export function filterMeasures(form: FormName): void {
  for (const field of [...measureFields(form), fieldOf(form, 'height')]) numericFilter(field, true);
}
