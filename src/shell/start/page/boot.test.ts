// @vitest-environment jsdom
import { expect, test, vi } from 'vitest';
import { publish } from '../../modules/page/modules';
import { boot } from './boot';

test('a feature that fails takes neither the others nor the start down', async () => {
  vi.useFakeTimers();
  const errors = vi.spyOn(console, 'error').mockImplementation(() => {});
  const splash = document.createElement('div');
  splash.id = 'splash-screen';
  document.body.append(splash);
  const fail = (): never => {
    throw new Error('broken');
  };
  const [bootMemo, heard] = [vi.fn(), vi.fn()];
  document.addEventListener('store-ready', heard);

  await boot([
    { name: '便利贴', register: fail },
    {
      name: '记录',
      register: () => {
        publish('initWelcomePage', fail);
        publish('bootstrapMemo', bootMemo);
        publish('bootStudy', () => Promise.reject(new Error('broken later')) as never);
      },
    },
  ]);
  await vi.advanceTimersByTimeAsync(1000);
  expect(bootMemo).toHaveBeenCalledOnce();
  expect(heard).toHaveBeenCalledOnce();
  expect(splash.style.display).toBe('none');
  expect(errors.mock.calls.map(([step]) => step)).toEqual(
    ['便利贴', '首页', '规划'].map((name) => `[App] ${name} 初始化失败:`),
  );
  vi.useRealTimers();
});
