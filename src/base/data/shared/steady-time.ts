/** Two clocks never agree by the millisecond. */
const SLACK = 1000;

let wall = Date.now();
let page = performance.now();
let time = wall;

/**
 * For pauses and cooldowns: milliseconds like those of `Date.now()` that never go back. The system's clock may be put right
 * by hours; but while a computer sleeps, it alone goes on.
 */
export function steadyNow(): number {
  const [wallNow, pageNow] = [Date.now(), performance.now()];
  time += Math.max(pageNow - page, wallNow - wall - SLACK);
  [wall, page] = [wallNow, pageNow];
  return time;
}
