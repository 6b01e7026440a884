// Deletes the tasks in the data folder given, one after another, into its recycle bin. Prints how many are left.
import { writeSync } from 'node:fs';
import { compare } from '../../src/shell/store/shared/changes';
import { type LoadedKey, partsOfKey } from '../../src/shell/store/shared/keys';
import { openStore } from '../harness/store';

const store = openStore(process.argv[2]!);
let number = 0;

function changeOf(key: LoadedKey, next: unknown) {
  return { key, change: compare(store.read(key), next, partsOfKey(key)).change!, knownFailure: 0 };
}

setInterval(() => {
  const [task, ...tasks] = store.read('tasks') ?? [];
  if (!task) process.exit();
  const entry = { id: `trash_${task.id}`, type: 'task', item: task, label: '', deletedAt: 1 };
  const changes = [changeOf('trash', [entry, ...(store.read('trash') ?? [])]), changeOf('tasks', tasks)];
  void store.save({ page: 'test', save: ++number, changes });
  store.flush();
  writeSync(1, `${tasks.length}\n`);
}, 1);
