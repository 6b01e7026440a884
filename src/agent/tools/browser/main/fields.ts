import type { ElementHandle, Frame } from 'playwright-core';
import { cutText } from '../../../../base/data/shared/text';
import { FIND_FIELDS, NAME_OF, OPTIONS_OF, TEXT_FIELDS, TICKS } from './field-script';
import { pageFunction } from './page-scripts';

export const FIELDS = {
  type: TEXT_FIELDS,
  select: 'select',
  /** What a click on their name may not reach. */
  click: `${TICKS}, [aria-labelledby]:is([role=option], [role=combobox])`,
};
export type FieldAction = keyof typeof FIELDS;
const MAX_SHOWN = 8;
const MAX_OPTIONS_CHARS = 500;

/** The fields that some words may mean, or all. */
export async function findFields(frame: Frame, action: FieldAction, words?: string): Promise<ElementHandle[]> {
  const asked = { wanted: FIELDS[action], words, isForClick: action === 'click' };
  const list = await frame.evaluateHandle(pageFunction(FIND_FIELDS), asked);
  const found = [...(await list.getProperties()).values()].flatMap((item) => item.asElement() ?? []);
  // Some editors are a page of their own.
  return Promise.all(found.map(async (field) => (await (await field.contentFrame())?.$('body')) ?? field));
}

/** Those that a selector means, or whose part of the page it does. */
export async function fieldsWithin(selector: string, fields: readonly ElementHandle[]): Promise<ElementHandle[]> {
  const isMeant = pageFunction<[unknown, string], boolean>('(field, selector) => field.closest(selector) !== null');
  const meant = await Promise.all(fields.map((field) => field.evaluate(isMeant, selector).catch(() => false)));
  return fields.filter((_field, at) => meant[at]);
}

/** The option may come late, as that of a city does after its province. */
export async function choose(field: ElementHandle, value: string, timeout: number): Promise<void> {
  const chosen = await field.selectOption(value, { timeout }).catch(async () => {
    const options = await field.evaluate(pageFunction<[unknown], string>(OPTIONS_OF));
    throw new Error(`「${value}」不在里面，或者现在不能选。里面有：${cutText(options, MAX_OPTIONS_CHARS, '…')}`);
  });
  const now = await field.inputValue().catch(() => chosen[0]); // the choice may lead to another page
  if (now !== chosen[0]) throw new Error(`页面没有收下「${value}」，又改回去了`);
}

/** Asks which of several is meant. */
export const ambiguous = async (words: string, elements: readonly ElementHandle[]): Promise<Error> =>
  new Error(`有 ${elements.length} 处都可能是「${words}」，请用 selector 说明是哪一个：${await namesOf(elements)}`);

/** So that the next call can name one of them. */
export async function namesOf(fields: readonly ElementHandle[]): Promise<string> {
  const shown = fields.slice(0, MAX_SHOWN).map((field) => field.evaluate(pageFunction<[unknown], string>(NAME_OF)));
  return (await Promise.all(shown)).join('；');
}
