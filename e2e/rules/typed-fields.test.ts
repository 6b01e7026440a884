import { expect, test } from 'vitest';
import { startApp } from '../harness/app';
import { fieldsInSources, READ_FIELDS, TEXT_FIELDS } from '../harness/typed-fields';

test('it is known of every field what people type into it', () => {
  const fields = fieldsInSources();
  expect(fields.filter((name) => !(name in READ_FIELDS) && !TEXT_FIELDS.has(name))).toEqual([]);
  expect(Object.keys(READ_FIELDS).filter((name) => !fields.includes(name))).toEqual([]);
});

test('what is typed is understood whole, or stays with a word on what to write', async () => {
  const aiConfig = { baseUrl: 'https://api.test', apiKey: 'k', model: 'm' };
  const app = await startApp({
    now: new Date(2027, 0, 25, 9),
    data: { aiConfig, aiChatHistory: [{ id: 'msg_0', role: 'user', content: '交周报', ts: 1 }] },
  });
  const { page } = app;
  const left = new Set(Object.keys(READ_FIELDS));
  /** Those that are there by now. Their forms are read as they are filled, whether they can be seen or not. */
  const readAll = async (): Promise<void> => {
    const names = [...left].map((name) => [name, READ_FIELDS[name]!] as const);
    const found = await page.evaluate((rows) => {
      const type = (field: HTMLInputElement, text: string): void => {
        field.value = text;
        field.dispatchEvent(new InputEvent('input', { bubbles: true }));
        field.dispatchEvent(new Event('change', { bubbles: true }));
      };
      return rows.flatMap(([name, readings]) => {
        const field = document.querySelector<HTMLInputElement>(
          `[id="${name}"], input[name="${name}"], [aria-label="${name}"]`,
        );
        if (!field) return [];
        const unit = document.querySelector<HTMLInputElement>(`[id="${field.dataset.unitField}"]`);
        if (unit) type(unit, '万字');
        const read = Object.keys(readings).map((typed) => {
          type(field, typed);
          const word = document.getElementById(field.getAttribute('aria-describedby') ?? '')?.textContent;
          return [typed, word && field.value === typed ? null : field.value];
        });
        type(field, '');
        return [[name, Object.fromEntries(read)]];
      });
    }, names);
    const expected = Object.fromEntries(found.map(([name]) => [name, READ_FIELDS[name as string]]));
    expect(Object.fromEntries(found)).toEqual(expected);
    for (const [name] of found) left.delete(name as string);
  };
  await page.waitForFunction(() => window.CalendarMood?.quotes);
  await readAll();

  await app.go('settings', 'cron');
  await page.click('#cron-add');
  for (const mode of ['单次', '每年', '间隔']) {
    await page.click(`#cron-modal button:text-is("${mode}")`);
    await readAll();
  }
  await page.click('#cron-modal [data-close]');
  await page.click('#confirm-ok');

  await app.go('ai');
  await page.click('.ai-message-bubble', { button: 'right' });
  await page.click('#ai-ctx-menu >> text=提醒');
  await readAll();
  expect([...left]).toEqual([]);
  expect(app.errors).toEqual([]);
});
