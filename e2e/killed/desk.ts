// The desktop of a phone's histories, on the user folder given: "app" the whole application, else its store and sync
// server alone. Does what it is sent, and is killed at any moment.
import { Desktop } from '../../testing/devices/desktop';
import { type Edit, edited } from '../../testing/devices/edit';
import { startApp } from '../harness/app';

const [userData = '', kind] = process.argv.slice(2);

/**
 * With `never` as input, acts that take a key, an edit or nothing all fit into one record.
 */
type Acts = Record<'port' | 'pair' | 'read' | 'edit', (input: never) => unknown>;

async function serverActs(): Promise<Acts> {
  const desktop = new Desktop({}, userData);
  await desktop.start();
  return {
    port: () => desktop.port,
    pair: () => desktop.beginPairing(),
    read: (key: string) => desktop.read(key),
    edit: (edit: Edit) => desktop.edit(edit),
  };
}

async function appActs(): Promise<Acts> {
  const { page, main } = await startApp({ userData });
  // Port and pairing code are asked of the sync, so it is switched on before the acts are handed
  // out.
  await page.evaluate(() => window.lorwen.ipc.invoke('sync-set-enabled', true));
  return {
    port: () => page.evaluate(async () => (await window.lorwen.ipc.invoke('sync-get-status')).port),
    pair: () => page.evaluate(async () => (await window.lorwen.ipc.invoke('sync-begin-pairing')).code),
    read: (key: string) => main.store.readWhole(key),
    async edit(edit: Edit) {
      // The page loads and saves, but the new value is made in this process, between the two
      // calls.
      const value = await page.evaluate((key) => window.Store?.load(key as never), edit.key);
      const next = [edit.key, edited(value, edit)] as const;
      const answer = await page.evaluate(([key, to]) => window.Store?.save(key as never, to as never), next);
      return answer?.ok;
    },
  };
}

const acts = await (kind === 'app' ? appActs() : serverActs());
// An answer doesn't name its act, and acts don't wait for each other: a sender has to await each
// answer before it sends more.
process.on('message', async ({ act, input }: { act: keyof Acts; input: never }) => {
  process.send!({ answer: await acts[act](input) });
});
process.on('disconnect', () => process.exit());
// Sent once the listeners stand, so this empty answer tells the parent that it can begin.
process.send!({ answer: null });
