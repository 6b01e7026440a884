import { test } from 'vitest';
import { Desktop } from '../../../../e2e/devices/desktop';
import { playHistories } from '../../../../e2e/devices/history';

const desk = () => new Desktop();

test.each([
  { what: 'one phone, with damaged files', phones: 1, acts: ['restart', 'damage'] as const },
  { what: 'two phones', phones: 2, acts: ['restart'] as const },
])(
  'whatever happens, in the end all hold the same and nothing is lost: $what',
  ({ phones, acts }) => playHistories({ desk, phones, acts, runs: 60, steps: 25 }),
  120_000,
);
