// The whole application on the user folder given. Its page saves without end and prints "key number" for every answered save.
import { writeSync } from 'node:fs';
import { startApp } from '../harness/app';
import { numbered } from './numbered';

const [userData = '', first = '0'] = process.argv.slice(2);
const { page } = await startApp({ userData });
page.on('console', (message) => {
  if (message.type() === 'log') writeSync(1, `${message.text()}\n`);
});
await page.evaluate(
  ([start, record]) => {
    let number = start;
    setInterval(() => {
      number++;
      const key = (['diaries', 'tasks', 'stickynotes'] as const)[number % 3]!;
      const saved = number;
      void window.Store?.save(key, [{ ...record, id: String(saved) }] as never).then(
        (answer) => answer?.ok && console.log(`${key} ${saved}`),
      );
    }, 5);
  },
  [Number(first), numbered(0)] as const,
);
