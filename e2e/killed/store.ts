// Saves without end into the data folder given, and prints "key number" for every save that was answered.
import { writeSync } from 'node:fs';
import { join } from 'node:path';
import { Secrets } from '../../src/shell/store/main/secrets';
import { createStorageCipher } from '../../src/shell/store/main/storage-cipher';
import { StoreFiles } from '../../src/shell/store/main/store-files';

const [folder = '', first = '0'] = process.argv.slice(2);
const silent = { info: () => {}, warn: () => {}, error: () => {} };
const none = { available: () => false, encrypt: () => new Uint8Array(), decrypt: () => '' };
const codec = new Secrets(createStorageCipher(none, join(folder, 'storage.key'), silent), silent);
const store = new StoreFiles({ dir: join(folder, 'data'), log: silent, codec });

const keys = [
  'diaries',
  'tasks',
  'transactions',
  'trash',
  'stickynotes',
  'aiChatHistory',
  'knowledgeCards',
  'lifeSimEvents',
];
const content = '写了很多字。'.repeat(10_000);
let number = Number(first);
setInterval(() => {
  number++;
  const key = keys[number % keys.length]!;
  const saved = number;
  void store.save(key, [{ id: saved, content }]).then(() => writeSync(1, `${key} ${saved}\n`));
}, 2);
