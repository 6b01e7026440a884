// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { registerPage } from '../../ui/page/pages';
import { boot } from './boot';

// Covers three ways to fail: while registering, while a page starts, and in a promise that rejects
// afterwards. Each has to end as one logged line.
test('a feature that fails takes neither the others nor the start down', async () => {
  vi.useFakeTimers();
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const splash = document.createElement('div');
  splash.id = 'splash-screen';
  document.body.append(splash);
  const fail = (): never => {
    throw new Error('broken');
  };
  const order: string[] = [];
  document.addEventListener('store-ready', () => order.push('ready'));

  // `便利贴` fails to register, but its `prepare` is still run and awaited before any page starts.
  await boot([
    { name: '便利贴', register: fail, prepare: async () => order.push('prepared') },
    {
      name: '记录',
      register: () => {
        registerPage({ route: 'welcome', start: fail });
        registerPage({ route: 'memo', start: () => order.push('memo') });
        registerPage({ route: 'study', start: () => Promise.reject(new Error('broken later')) });
      },
    },
  ]);
  // Passes the 400 ms after which the splash is hidden, but not the 1200 ms after which `bringAll`
  // is called.
  await vi.advanceTimersByTimeAsync(1000);
  expect(order).toEqual(['prepared', 'memo', 'ready']);
  expect(splash.style.display).toBe('none');
  expect(errors.mock.calls.map(([step]) => step)).toEqual(
    ['便利贴', '页面 welcome', '页面 study'].map((name) => `[App] ${name} 失败:`),
  );
  vi.useRealTimers();
});
