// Writes entries into the audit ledger of the user folder given, in small segments of which the oldest are deleted again,
// and prints the number of each entry that was written.
import { writeSync } from 'node:fs';
import { openLedger } from '../harness/ledger';

const ledger = openLedger(process.argv[2]!);
await ledger.init();
for (;;) {
  const { sequence } = await ledger.append({ category: 'tool', eventType: 'test', detail: 'x'.repeat(200) });
  writeSync(1, `${sequence}\n`);
  if (sequence % 20 === 0) await ledger.prune({ maxTotalBytes: 8000 });
}
