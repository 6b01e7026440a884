import { setImmediate as pause } from 'node:timers/promises';

const SLICE_MS = 4;

let sliceEnd = 0;

/** Called often during long work: lets whatever waits have the process in between. */
export async function rest(): Promise<void> {
  if (performance.now() < sliceEnd) return;
  await pause();
  sliceEnd = performance.now() + SLICE_MS;
}
