// @vitest-environment jsdom
import '../../../../shell/store/page/test-disk';

import { expect, test, vi } from 'vitest';
import { Store } from '../../../../shell/store/page/store';
import { disk } from '../../../../shell/store/page/test-disk';
import { SettingsCard } from './settings-card';

// Covers both ways a refusal can end in the card: nothing typed since, so the refused value goes
// back into the field, and typing that has gone on, which must win.
test('a change that the disk refuses stays in its field, without taking the place of what was typed since', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const field = document.createElement('input');
  new SettingsCard('aiConfig', field, {
    fill: ({ model = '' }) => {
      field.value = model;
    },
    read: () => ({ model: field.value }),
  });
  // An 'input' alone leaves the autosave waiting; a 'change' after it saves at once.
  const type = (text: string, event: 'input' | 'change'): void => {
    field.value = text;
    field.dispatchEvent(new Event('input'));
    if (event === 'change') field.dispatchEvent(new Event('change'));
  };
  // Waits until the store has let go of the refused model, which happens some time after the
  // event.
  const taken = (): Promise<unknown> => expect.poll(() => Store.load('aiConfig')?.model).toBeUndefined();

  disk.refused.add('aiConfig');
  type('a', 'change');
  await taken();
  expect(field.value).toBe('a');

  type('ab', 'change');
  // Still waiting to be saved when the refusal of 'ab' arrives, so the card must not put 'ab'
  // back.
  type('abc', 'input');
  await taken();
  expect(field.value).toBe('abc');
});

test('what another device changes while one types stays', async () => {
  // The disk is shared by the tests here, and the one before has left its refusal.
  disk.refused.clear();
  await Store.save('aiConfig', { model: 'a', apiKey: 'old' } as never);
  const [model, apiKey] = [document.createElement('input'), document.createElement('input')];
  const card = document.createElement('div');
  card.append(model, apiKey);
  new SettingsCard('aiConfig', card, {
    fill: (stored) => Object.assign(model, { value: stored.model }) && Object.assign(apiKey, { value: stored.apiKey }),
    read: () => ({ model: model.value, apiKey: apiKey.value }),
  });
  model.value = 'b';
  // Marks a save as pending, so the store's change below doesn't refill the fields.
  model.dispatchEvent(new Event('input', { bubbles: true }));
  await Store.save('aiConfig', { model: 'a', apiKey: 'new' } as never);
  // The card showed a and old and now reads b and old, so model is the one change. It is laid over
  // the stored a and new, which gives b and new.
  model.dispatchEvent(new Event('change', { bubbles: true }));
  expect(Store.load('aiConfig')).toEqual({ model: 'b', apiKey: 'new' });
});

test('what is changed back before the disk has answered is stored as it stands', async () => {
  const box = document.createElement('input');
  box.type = 'checkbox';
  // A checkbox outside the document fires neither 'input' nor 'change' when clicked.
  document.body.append(box);
  new SettingsCard('visionConfig', box, {
    fill: ({ enabled = false }) => Object.assign(box, { checked: enabled }),
    read: () => ({ enabled: box.checked }),
  });
  // The clicks of a round follow each other without waiting for the disk. Starting unticked, the
  // box ends up ticked, ticked and unticked; in the second round the last click returns to the
  // value already stored.
  for (const presses of [1, 2, 3]) {
    for (let press = 0; press < presses; press++) box.click();
    await Store.save({});
    expect(disk.stored.get('visionConfig')).toEqual({ enabled: box.checked });
  }
});
