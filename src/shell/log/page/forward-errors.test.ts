// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { forwardErrors } from './forward-errors';

const shown = vi.spyOn(console, 'error').mockImplementation(() => {});
const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
const send = vi.fn((_entry: object): Promise<unknown> => Promise.resolve());
forwardErrors(send);

const failure = Object.assign(new Error('broken'), { stack: 'at x' });
const event = (type: string, fields: object) => Object.assign(new Event(type), fields);

test.each([
  [() => console.error('读取失败', { a: 1 }, failure), '读取失败', [{ a: 1 }, { message: 'broken', stack: 'at x' }]],
  [() => console.error(failure), 'broken', { message: 'broken', stack: 'at x' }],
  [() => console.error(7), '[object]', 7],
  [() => console.error('a', undefined), 'a', [null]],
  [
    () => window.dispatchEvent(event('error', { filename: 'a.js', lineno: 1, colno: 2, error: failure })),
    '未捕获异常: ',
    { filename: 'a.js', lineno: 1, colno: 2, stack: 'at x' },
  ],
  [() => window.dispatchEvent(event('unhandledrejection', { reason: 'no' })), '未处理的 Promise 拒绝: no', undefined],
])('the log gets what the page says: %s', (fail, message, data) => {
  fail();
  expect(send).toHaveBeenLastCalledWith({ level: 'error', message, data });
});

test('what cannot be sent, and a log that takes nothing, never lead to more of the same', async () => {
  const circle: { self?: object } = {};
  circle.self = circle;
  console.error('round', circle);
  expect(warned).toHaveBeenCalledOnce();

  send.mockClear();
  const answers = [false, false, false, false, true, false, false, false, false, false];
  for (const isWritten of answers) {
    send.mockImplementationOnce(() => (isWritten ? Promise.resolve() : Promise.reject(new Error('closed'))));
    console.error('again');
    await Promise.resolve();
    await Promise.resolve();
  }
  console.error('no more');
  expect(send).toHaveBeenCalledTimes(answers.length);
  expect(shown).toHaveBeenLastCalledWith('no more');
});
