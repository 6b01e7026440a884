// Saves without end into the data folder given, and prints "key number" for every save that was answered.
import { writeSync } from 'node:fs';
import { join } from 'node:path';
import { keepUnfinishedIn } from '../../src/base/files/main/unfinished';
import { openStore } from '../harness/store';
import { numbered } from './numbered';

const [folder = '', first = '0'] = process.argv.slice(2);
keepUnfinishedIn(join(folder, 'unfinished'));
const store = openStore(folder);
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
/** So long that it is written while the process goes on. */
const longContent = '写了很多字。'.repeat(300_000);
let number = Number(first);
setInterval(() => {
  number++;
  const key = keys[number % keys.length]!;
  const saved = number;
  const change = { to: [numbered(saved, key === 'knowledgeCards' ? longContent : content)] };
  void store
    .save({ page: 'test', save: saved, changes: [{ key, change, knownFailure: 0 }] })
    .then(() => writeSync(1, `${key} ${saved}\n`));
}, 2);
