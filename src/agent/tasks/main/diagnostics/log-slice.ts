const MARGIN_MS = 60_000;
const STAMP = /^\[(\d{4})-(\d\d?)-(\d\d?) (\d\d?):(\d\d):(\d\d)(?:\.(\d{1,3})\d*)?\]/;

export interface TimeRange {
  from: number; // ms
  to: number;
}

/**
 * The lines of a log from a minute before a time to a minute after another. Lines without a stamp, such as those of a
 * stack, belong to the entry above.
 */
export function sliceLog(text: string, { from, to }: TimeRange): { text: string; kept: number; cut: number } {
  const lines = text.split('\n');
  let time = Number.NaN;
  const kept = lines.filter((line) => {
    const stamp = STAMP.exec(line);
    if (stamp) {
      const [year, month, day, hour, minute, second, ms] = stamp.slice(1).map((part) => Number(part ?? 0));
      time = new Date(year!, month! - 1, day, hour, minute, second, ms).getTime();
    }
    return time >= from - MARGIN_MS && time <= to + MARGIN_MS;
  });
  return { text: kept.map((line) => `${line}\n`).join(''), kept: kept.length, cut: lines.length - kept.length };
}
