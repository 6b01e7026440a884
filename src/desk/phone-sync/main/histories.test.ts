/*
 * Asks for 60 runs of 25 steps in each of three settings, which differ in the phones, the acts
 * that may occur and whether bases go as hashes.
 */
import { test } from 'vitest';
import { Desktop } from '../../../../testing/devices/desktop';
import { playHistories } from '../../../../testing/devices/history';

/**
 * A new desktop at each call, so that none is shared.
 */
const desk = () => new Desktop();

test.each([
  { what: 'one phone, with damaged files', phones: 1, acts: ['restart', 'damage', 'clear', 'drop'] as const },
  { what: 'two phones', phones: 2, acts: ['restart', 'clear', 'drop'] as const },
  { what: 'a phone that sends hashes', phones: 1, acts: ['restart'] as const, hashesBases: true },
])(
  'whatever happens, in the end all hold the same and nothing is lost: $what',
  (histories) => playHistories({ desk, runs: 60, steps: 25, ...histories }),
  process.env.HISTORIES ? 3_600_000 : 120_000,
);
