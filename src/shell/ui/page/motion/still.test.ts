// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { stillMotion } from './still';

test('without the animation library pages still change and dialogs still close', () => {
  const [grid, home, settings] = ['div', 'section', 'section'].map((tag) => document.createElement(tag));
  Object.assign(grid!, { className: 'modules-grid' });
  Object.assign(home!, { id: 'welcome-section' });
  // The settings page lies inside the grid, the home page beside it.
  grid!.append(settings!);
  document.body.append(home!, grid!);

  // Filled in the order of the calls. It is compared without any waiting, so a callback that came
  // later would be missing.
  const steps: string[] = [];
  stillMotion.pageTo(home, settings, 1, {
    enterBodyClass: 'settings-active',
    leaveBodyClass: 'home-active',
    onShown: () => steps.push('shown'),
    onDone: () => steps.push('done'),
  });
  stillMotion.closeModal(home, settings, () => steps.push('closed'));
  expect(steps).toEqual(['shown', 'done', 'closed']);
  expect([home!.style.display, settings!.style.display]).toEqual(['none', 'block']);
  expect([grid!.className, document.body.className]).toEqual(['modules-grid show', 'settings-active']);

  // Added only now: `plainToast` looks for its container when it is called, not when the module
  // loads.
  document.body.append(Object.assign(document.createElement('div'), { id: 'toast-container' }));
  stillMotion.toast('success', '已保存');
  expect(document.querySelector('.toast.success')?.textContent).toBe('已保存');
});
