import type { Page } from 'playwright-core';

export interface TraceEvent {
  name: string;
  tid: number;
  /** Start, length and processor time in microseconds. */
  ts: number;
  dur?: number;
  tdur?: number;
}

/** What the browser notes down while something happens. */
export async function trace(page: Page, act: () => Promise<unknown>): Promise<TraceEvent[]> {
  const browser = await page.context().newCDPSession(page);
  const events: TraceEvent[] = [];
  browser.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])));
  const includedCategories = ['toplevel', 'blink.user_timing', 'devtools.timeline'];
  await browser.send('Tracing.start', { transferMode: 'ReportEvents', traceConfig: { includedCategories } });
  // Its thread is the page's.
  await page.evaluate(() => performance.mark('begin'));
  await act();
  const complete = new Promise((done) => browser.once('Tracing.tracingComplete', done));
  await browser.send('Tracing.end');
  await complete;
  return events;
}

/**
 * How long each task of the page kept it from anything else, in ms. Processor time: what else the machine does is not the
 * page's fault.
 */
export function blockedBy(events: readonly TraceEvent[]): { ts: number; end: number; ms: number }[] {
  const page = events.find(({ name }) => name === 'begin')?.tid;
  return events
    .filter(({ name, tid, tdur }) => /RunTask$/.test(name) && tid === page && tdur)
    .map(({ ts, dur = 0, tdur = 0 }) => ({ ts, end: ts + dur, ms: tdur / 1000 }));
}

/** Whatever runs code of the page, with what that makes the browser do at once, such as measuring. */
const SCRIPT =
  /^(?:FunctionCall|EvaluateScript|EventDispatch|FireAnimationFrame|FireIdleCallback|TimerFire|BlinkScheduler_PerformMicrotaskCheckpoint)$/;

/** How long the page's code ran for each picture, in ms. */
export function scriptPerPicture(events: readonly TraceEvent[]): number[] {
  const page = events.find(({ name }) => name === 'begin')?.tid;
  const own = events.filter(({ tid }) => tid === page).sort((a, b) => a.ts - b.ts || (b.dur ?? 0) - (a.dur ?? 0));
  const pictures: number[] = [0];
  let end = 0;
  for (const { name, ts, dur = 0, tdur = 0 } of own) {
    if (name === 'Layerize') pictures.push(0);
    // What runs inside another is counted with it.
    if (!SCRIPT.test(name) || ts < end) continue;
    end = ts + dur;
    pictures[pictures.length - 1]! += tdur / 1000;
  }
  return pictures;
}
