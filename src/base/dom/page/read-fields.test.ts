// @vitest-environment jsdom
import { beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { el } from './elements';
import { forgetWords, holdsUnread, numberOf, readFieldsWhenLeft } from './read-fields';

// Once is enough: the listeners sit on the document, and emptying the body before each test leaves
// them there.
beforeAll(readFieldsWhenLeft);
beforeEach(() => document.body.replaceChildren());

/** A field that was typed into, and what its page heard when it was left. */
function type(text: string, attributes: Record<string, string>) {
  const field = el('input', attributes);
  const heard = vi.fn<(value: string) => void>();
  document.body.append(field);
  field.addEventListener('change', () => heard(field.value));
  field.value = text;
  // Marks the field as typed into. Without this mark, a value in plain form such as "7000" would
  // be skipped instead of read.
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  expect(field.value).toBe(text);
  // The document's capture listener runs before the field's own, so `heard` gets the text already
  // rewritten, or nothing at all when reading fails and the event is stopped.
  field.dispatchEvent(new Event('change', { bubbles: true }));
  return { field, heard: heard.mock.calls.flat(), word: document.querySelector('[role=alert]')?.textContent ?? '' };
}

// A text of spaces counts as empty and becomes "" without being read as a weight. The last field
// has no `data-holds`, so its text stays as typed.
test.each([
  ['12块5', { 'data-holds': 'money' }, '12.5'],
  ['半小时', { 'data-holds': 'whole', 'data-unit': '秒', min: '60', max: '4200' }, '1800'],
  ['下午3点半', { 'data-holds': 'time' }, '15:30'],
  [' ', { 'data-holds': 'weight' }, ''],
  ['12块5', {}, '12块5'],
])('%s in a field with %j is heard of as %s', (text, attributes, value) => {
  const { field, heard, word } = type(text, attributes);
  expect([field.value, heard, word]).toEqual([value, [value], '']);
});

// Leaning to the past gives way when the past day is 334 days or more away. On 2027-01-01, "1月5日"
// would be 2026-01-05, 361 days back, so the coming one is taken; "6/1" is only 214 days back and
// stays in 2026.
test.each([
  ['2027-01-01', 'past', '1月5日', '2027-01-05'],
  ['2027-01-01', 'past', '12月31日', '2026-12-31'],
  ['2027-01-01', 'past', '6/1', '2026-06-01'],
  ['2027-01-01', 'past', '2025.3.1', '2025-03-01'],
  ['2027-01-20', 'future', '1月5日', '2028-01-05'],
])('on %s a field that leans to the %s takes %s for %s', (today, leans, text, day) => {
  // A time without a zone is local, so today is the same day wherever the test runs.
  vi.useFakeTimers({ now: new Date(`${today}T10:00:00`) });
  expect(type(text, { 'data-holds': 'date', 'data-leans': leans }).field.value).toBe(day);
  vi.useRealTimers();
});

test("a text that isn't understood stays, nobody hears of it, and a word says what to write until the user goes on", () => {
  const { field, heard, word } = type('30-40', { 'data-holds': 'money' });
  expect([field.value, heard, word]).toEqual(['30-40', [], '没看懂，写成 35、12块5 或 3万 这样就好']);
  expect(document.getElementById(field.getAttribute('aria-describedby')!)?.textContent).toBe(word);
  // This call reads the field again, and also moves the focus to the first one not understood,
  // which the next line checks.
  expect(holdsUnread(document.body)).toBe(true);
  expect(document.activeElement).toBe(field);
  field.value = '35';
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  expect(document.querySelector('[role=alert]')).toBeNull();
  expect([holdsUnread(document.body), numberOf(field)]).toEqual([false, 35]);
});

test('a field is also read when its form is saved before it was left, and one that the page has filled in is no mistake', () => {
  const field = el('input', { 'data-holds': 'weight' });
  document.body.append(field);
  // Set by code without an input event, so the field has no typed mark, and a bare number passes
  // unread.
  field.value = '7';
  expect(holdsUnread(field)).toBe(false);
  field.value = '120斤';
  field.dispatchEvent(new InputEvent('input', { bubbles: true }));
  // The order counts: holdsUnread first rewrites "120斤" as 60, and numberOf then reads that
  // number. The field itself may stand in for a form.
  expect([holdsUnread(field), numberOf(field)]).toEqual([false, 60]);
  expect(holdsUnread(type('买牛奶', {}).field)).toBe(false);
  type('7000', { 'data-holds': 'weight' });
  forgetWords(document.body);
  expect(document.querySelector('[role=alert], [aria-invalid]')).toBeNull();
});
