import type { ElementHandle } from 'playwright-core';
import { cutText } from '../../../../base/data/shared/text';
import type { FrontTab } from './front-tab';
import { pageFunction } from './page-scripts';
import { press } from './press';
import { PATIENCE_MS } from './time-limits';

const KEY_DELAY_MS = 20;
const MAX_OPTIONS_CHARS = 500;
const MAX_VALUE_SHOWN = 100;
const NOT_TAKEN =
  '输入框没有收下这些内容，它可能是只读的（要点开来选），或者只收别的格式（日期写成 2026-03-05，时间写成 14:30）';
const OPTIONS_OF = `({ options }) =>
  [...options].map(({ text, disabled }) => text.trim() + (disabled ? '（现在不能选）' : '')).join('、')`;

/** Fails when the field stays as it was; what it made of the text is told. */
export async function fill(meant: ElementHandle, input: string, tab: FrontTab): Promise<void> {
  const field = await entered(meant);
  const limit = { timeout: PATIENCE_MS };
  const content = (): Promise<string> => field.inputValue(limit).catch(() => field.innerText());
  const byKeys = async (): Promise<void> => {
    await press(field, tab);
    await tab.page.keyboard.type(input, { delay: KEY_DELAY_MS });
  };
  const before = await content();
  const isEditable = await field.isEditable().catch(() => false); // it may be no field at all
  await (isEditable ? field.fill(input, limit).catch(byKeys) : byKeys());
  const after = await content();
  if (sameText(after, input)) return;
  const type = (await field.getAttribute('type')) ?? '';
  // Such a field empties itself at any other way to write a date or a number.
  const isEmptied = !after && /^(?:date|time|month|week|datetime-local|number)$/.test(type);
  if (isEmptied) await field.fill(before, limit);
  if (isEmptied || after === before) throw new Error(NOT_TAKEN);
  const isSecret = type === 'password';
  const shown = isSecret ? `只有 ${after.length} 个字符` : `是「${cutText(after, MAX_VALUE_SHOWN, '…')}」`;
  tab.note(`输入框里现在${shown}`);
}

/** The field that one types into after a click on another: old pages show a password's name in a field of its own. */
async function entered(field: ElementHandle): Promise<ElementHandle> {
  await field.focus();
  if (await field.isVisible()) return field;
  const frame = await field.ownerFrame();
  return (await frame?.evaluateHandle('document.activeElement'))?.asElement() ?? field;
}

const sameText = (one: string, other: string): boolean =>
  one.replace(/\s+/g, ' ').trim() === other.replace(/\s+/g, ' ').trim();

/** The option may come late, as that of a city does after its province. */
export async function choose(field: ElementHandle, value: string): Promise<void> {
  const isNative = await field.evaluate(pageFunction<[unknown], boolean>(`({ localName }) => localName === 'select'`));
  if (!isNative) throw new Error('它不是能直接选的下拉框：用 click 点开，再点出现的选项');
  const chosen = await field.selectOption(value, { timeout: PATIENCE_MS }).catch(async () => {
    const options = await field.evaluate(pageFunction<[unknown], string>(OPTIONS_OF));
    throw new Error(`「${value}」不在里面，或者现在不能选。里面有：${cutText(options, MAX_OPTIONS_CHARS, '…')}`);
  });
  const now = await field.inputValue().catch(() => chosen[0]); // the choice may lead to another page
  if (now !== chosen[0]) throw new Error(`页面没有收下「${value}」，又改回去了`);
}
