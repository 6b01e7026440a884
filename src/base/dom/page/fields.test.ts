// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { el } from './elements';
import { clearedWhen, keepAddressesPlain, TodayField } from './fields';

// The full-width colon in the second path belongs to the page's title, so it must survive.
test.each([
  ['https：／／relay。test：8443／v1', 'https://relay.test:8443/v1'],
  ['https://zh.wikipedia.org/wiki/重启人生：第二季', 'https://zh.wikipedia.org/wiki/重启人生：第二季'],
])('an address field that gets %s holds %s', (typed, address) => {
  keepAddressesPlain();
  const field = el('input', { inputmode: 'url' });
  // The listeners sit on the document, so the event reaches them only from a field attached to it.
  document.body.append(field);
  field.value = typed;
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  expect(field.value).toBe(address);
});

test('a date field follows midnight until the user picks a date', () => {
  vi.useFakeTimers({ now: new Date('2026-03-11T23:00:00') });
  const field = document.createElement('input');
  const date = new TodayField(field);
  date.reset();
  vi.setSystemTime(new Date('2026-03-12T08:00:00'));
  date.update();
  expect(field.value).toBe('2026-03-12');
  // The day that it stood at by itself before.
  field.value = '2026-03-11';
  // This event marks the date as chosen, even though it equals an earlier default; update() then
  // leaves it alone until reset().
  field.dispatchEvent(new Event('input'));
  date.update();
  expect(field.value).toBe('2026-03-11');
  date.reset();
  expect(field.value).toBe('2026-03-12');
  vi.useRealTimers();
});

test.each([
  ['stays cleared once it is stored', true, '', '', 'high'],
  ['has its text again when that fails', false, '', '浇花', 'low'],
  ['has it in front of what was typed since', false, '遛狗', '浇花 遛狗', 'low'],
])('a cleared form %s', async (_name, isStored, typedSince, text, priority) => {
  const [field, choice] = [document.createElement('input'), document.createElement('select')];
  choice.append(new Option('high'), new Option('low'));
  Object.assign(field, { value: '浇花' });
  choice.value = 'low';
  const clear = (): void => {
    field.value = '';
    choice.value = 'high';
  };
  // Not awaited yet: the fields are cleared before the call first waits, which the next line
  // checks.
  const answer = clearedWhen(Promise.resolve(isStored), [field, choice], clear);
  expect([field.value, choice.value]).toEqual(['', 'high']);
  // An empty text equals the cleared value, so the field counts as untouched and gets "浇花" back.
  // "遛狗" differs, so the old text is joined in front of it. The select, untouched at "high",
  // returns to "low".
  field.value = typedSince;
  expect(await answer).toBe(isStored);
  expect([field.value, choice.value]).toEqual([text, priority]);
});
