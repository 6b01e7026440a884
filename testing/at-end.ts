import { afterAll, onTestFinished, TestRunner } from 'vitest';

/** Programs of their own, such as measurements, end what they start by themselves. */
const isTest = '__vitest_worker__' in globalThis;

const endsOfFile: (() => unknown)[] = [];
if (isTest)
  afterAll(async () => {
    for (const end of endsOfFile.reverse()) await end();
  });

/** Runs `end` when the running test is over, however it ends; where none runs, as in `beforeAll`, with its file. */
export function atEnd(end: () => unknown): void {
  if (!isTest) return;
  if (TestRunner.getCurrentTest()) onTestFinished(async () => void (await end()));
  else endsOfFile.push(end);
}
