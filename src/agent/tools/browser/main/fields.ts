import type { ElementHandle, Frame } from 'playwright-core';
import { FIND_FIELDS, NAME_OF, TEXT_FIELDS } from './field-script';

export const FIELDS = { type: TEXT_FIELDS, select: 'select' };
export type FieldAction = keyof typeof FIELDS;
const MAX_SHOWN = 8;

/** The driver sends a function to the page as its text. */
const pageFunction = <Given, Result>(text: string): ((given: Given) => Result) =>
  Object.assign(() => undefined as Result, { toString: () => text });

/** The fields that some words may mean, or all. */
export async function findFields(frame: Frame, action: FieldAction, words?: string): Promise<ElementHandle[]> {
  const list = await frame.evaluateHandle(pageFunction(FIND_FIELDS), { wanted: FIELDS[action], words });
  const found = [...(await list.getProperties()).values()].flatMap((item) => item.asElement() ?? []);
  // Some editors are a page of their own.
  return Promise.all(found.map(async (field) => (await (await field.contentFrame())?.$('body')) ?? field));
}

/** So that the next call can name one of them. */
export async function namesOf(fields: readonly ElementHandle[]): Promise<string> {
  const shown = fields.slice(0, MAX_SHOWN).map((field) => field.evaluate(pageFunction<unknown, string>(NAME_OF)));
  return (await Promise.all(shown)).join('；');
}
