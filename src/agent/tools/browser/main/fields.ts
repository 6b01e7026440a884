import type { ElementHandle, Frame } from 'playwright-core';
import { FIND_FIELDS, NAME_OF, TEXT_FIELDS } from './field-script';
import { pageFunction } from './page-scripts';

export const FIELDS = {
  type: TEXT_FIELDS,
  select: 'select',
  /** What a click on their name doesn't reach. */
  click:
    '[role=switch], [aria-labelledby]:is([role=checkbox], [role=radio], [role=option], [role=combobox], [type=checkbox], [type=radio])',
};
export type FieldAction = keyof typeof FIELDS;
const MAX_SHOWN = 8;

/** The fields that some words may mean, or all. */
export async function findFields(frame: Frame, action: FieldAction, words?: string): Promise<ElementHandle[]> {
  const asked = { wanted: FIELDS[action], words, isWhole: action === 'click' };
  const list = await frame.evaluateHandle(pageFunction(FIND_FIELDS), asked);
  const found = [...(await list.getProperties()).values()].flatMap((item) => item.asElement() ?? []);
  // Some editors are a page of their own.
  return Promise.all(found.map(async (field) => (await (await field.contentFrame())?.$('body')) ?? field));
}

/** So that the next call can name one of them. */
export async function namesOf(fields: readonly ElementHandle[]): Promise<string> {
  const shown = fields.slice(0, MAX_SHOWN).map((field) => field.evaluate(pageFunction<[unknown], string>(NAME_OF)));
  return (await Promise.all(shown)).join('；');
}
