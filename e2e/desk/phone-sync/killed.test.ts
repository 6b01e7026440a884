/*
 * Bundles the desktop script once per case, then has playHistories run it against one phone and
 * against two. Acts of damage are tried with a single phone only. With HISTORIES set, a case may
 * last an hour.
 */
import { test } from 'vitest';
import { DeskProcess } from '../../../testing/devices/desk-process';
import { playHistories } from '../../../testing/devices/history';
import { bundle } from '../../harness/child';
import { useRealClock } from '../../harness/clock';

// Phone and desktop compare the times of their files.
useRealClock();

test.each([
  { what: 'its store and sync server', kind: 'server', runs: 5, steps: 20 },
  { what: 'the whole application', kind: 'app', runs: 1, steps: 12 },
] as const)(
  'killed at any moment, phone and desktop still become one: $what',
  async ({ kind, runs, steps }) => {
    const script = await bundle('e2e/killed/desk.ts');
    // A function, since playHistories has to make desktops itself.
    const desk = () => new DeskProcess(script, kind);
    for (const phones of [1, 2])
      await playHistories({
        desk,
        phones,
        acts: phones === 1 ? ['kill', 'kill', 'damage'] : ['kill', 'kill'],
        runs,
        steps,
      });
  },
  process.env.HISTORIES ? 3_600_000 : undefined,
);
