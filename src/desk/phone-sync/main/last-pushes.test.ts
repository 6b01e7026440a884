import { readdirSync, renameSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterEach, expect, test } from 'vitest';
import { Desktop } from '../../../../testing/devices/desktop';

let desktop: Desktop;

afterEach(() => desktop.remove());

/** The last push of the budgets as a kill leaves it before its end. */
function unsettle(): void {
  const folder = join(desktop.userData, 'syncPushes');
  const path = join(folder, readdirSync(folder)[0]!, 'budgets.json');
  renameSync(path, `${path}.next`);
}

test.each([
  // Of what the phone changed again, the newest counts.
  { killed: 'after', undo: () => {}, next: 3 },
  // What never reached the file does not count as known.
  { killed: 'before', undo: () => writeFileSync(join(desktop.userData, 'data/budgets.json'), '{"food":1}'), next: 2 },
])('killed $killed the data file was written, the next push loses nothing', async ({ undo, next }) => {
  desktop = new Desktop();
  await desktop.start();
  desktop.store.write('budgets', { food: 1 });
  const phone = await desktop.paired('小米', () => Date.now() - 100_000);
  await phone.sync();
  // The phone never hears the answer to this.
  await phone.ask('PUT', '/key/budgets', { value: { food: 2 }, mtime: phone.clock(), base: { food: 1 } });
  await desktop.restart(() => {
    unsettle();
    undo();
  });
  phone.port = desktop.port;
  // This computer's change is the later one, but to something else.
  desktop.store.update('budgets', (budgets) => ({ ...budgets, rent: 5 }));
  phone.edit('budgets', { food: next });
  await phone.sync();
  expect(desktop.store.read('budgets')).toEqual({ food: next, rent: 5 });
});
