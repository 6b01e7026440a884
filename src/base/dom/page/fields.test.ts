// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { numericFilter, TodayField } from './fields';

test.each([
  ['12.3.4', true, '12.34'],
  ['¥1,200', true, '1200'],
  ['１2。5', true, '12.5'],
  ['3.5', false, '35'],
  ['.', true, '.'],
])('typing %s (decimals: %s) leaves %s', (typed, decimals, left) => {
  const field = document.createElement('input');
  numericFilter(field, decimals);
  field.value = typed;
  field.dispatchEvent(new InputEvent('input', { isComposing: true }));
  expect(field.value).toBe(typed);
  field.dispatchEvent(new CompositionEvent('compositionend'));
  expect(field.value).toBe(left);
});

test('a date field follows midnight until the user picks a date', () => {
  vi.useFakeTimers({ now: new Date('2026-03-11T23:00:00') });
  const field = document.createElement('input');
  const date = new TodayField(field);
  date.reset();
  vi.setSystemTime(new Date('2026-03-12T08:00:00'));
  date.update();
  expect(field.value).toBe('2026-03-12');
  field.value = '2026-03-01';
  date.update();
  expect(field.value).toBe('2026-03-01');
  vi.useRealTimers();
});
