const RealDate = Date;
let ahead = 0;

/** Another clock's `Date`. Timers and frames go by the real one. Runs in pages, too. */
export function dateAhead(Real: DateConstructor, ms: number): DateConstructor {
  const now = (): number => Real.now() + ms;
  return new Proxy(Real, {
    apply: () => new Real(now()).toString(),
    construct: (_, given: unknown[], made) => Reflect.construct(Real, given.length > 0 ? given : [now()], made),
    get: (_, name) => (name === 'now' ? now : Reflect.get(Real, name)),
  });
}

/** By how many milliseconds this process's clock, and that of the pages it opens, differs from the real one. */
export const clockAhead = (): number => ahead;

export function setAhead(ms: number): void {
  ahead = ms;
  globalThis.Date = ms === 0 ? RealDate : dateAhead(RealDate, ms);
}

/** From here on the clock stands at this time, and goes on. */
export const setClock = (now: Date): void => setAhead(now.getTime() - RealDate.now());

/** For a file whose tests compare it with the times of files: called once, at its top. */
export const useRealClock = (): void => setAhead(0);
