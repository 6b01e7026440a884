// @vitest-environment jsdom
import { expect, test } from 'vitest';
import { modules } from '../../../shell/modules/page/modules';
import { registerEngine } from './engine';

test('the engine draws on a page that has nothing else', () => {
  registerEngine();
  // The comparison covers order as well, so LWEngine has to be published before LWHost.
  expect(Object.keys(modules)).toEqual(['LWEngine', 'LWHost']);
  const box = document.createElement('div');
  // With no Store published here, the look has to come in through the options.
  const mate = modules.LWHost!.create(box, { appearance: { body: 'bear', bodyColor: '#C0FFEE' }, autostart: false });
  expect(box.querySelector('.lw-body path')?.getAttribute('fill')).toBe('#C0FFEE');
  mate.destroy();
});
