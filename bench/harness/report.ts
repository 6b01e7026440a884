type Unit = 'ms' | 'MB' | '';

export interface Limit {
  name: string;
  value: number;
  unit: Unit;
  /** The most it should be; without one, the value is for information. */
  goal?: number;
}

export interface Comparison {
  name: string;
  /** What ours takes, and what the plain way takes that it is measured against. */
  ours: number;
  plain: number;
  unit: Unit;
  /** The most that ours should be, in multiples of the plain way. */
  goal: number;
}

const rounded = (value: number): string => (value < 10 ? value.toFixed(1) : String(Math.round(value)));

function print(name: string, value: string, limit: string, isMet: boolean | undefined, detail = ''): void {
  const mark = isMet === undefined ? '  ' : isMet ? '✓ ' : '✗ ';
  console.log(`${mark}${name}：${value}${limit}${detail}`);
}

export function reportLimit({ name, value, unit, goal }: Limit): void {
  const suffix = unit && ` ${unit}`;
  const limit = goal === undefined ? '' : `（目标 ${goal}${suffix} 以内）`;
  print(name, rounded(value) + suffix, limit, goal === undefined ? undefined : value <= goal);
}

export function reportComparison({ name, ours, plain, unit, goal }: Comparison): void {
  const ratio = ours / plain;
  const detail = `  ${rounded(ours)} ${unit} 对 ${rounded(plain)} ${unit}`;
  print(name, `${ratio.toFixed(2)} 倍`, `（目标 ${goal} 倍以内）`, ratio <= goal, detail);
}

export function median(values: number[]): number {
  const sorted = [...values].sort((a, b) => a - b);
  return sorted[Math.floor(sorted.length / 2)]!;
}

/**
 * Measures both ways by turns, so that whatever else the machine does meets both. Gives the fastest run of each:
 * the one that was disturbed least.
 */
export async function byTurns(
  rounds: number,
  ours: () => number | Promise<number>,
  plain: () => number | Promise<number>,
): Promise<{ ours: number; plain: number }> {
  const times = { ours: [] as number[], plain: [] as number[] };
  for (let round = 0; round < rounds; round++) {
    times.plain.push(await plain());
    times.ours.push(await ours());
  }
  return { ours: Math.min(...times.ours), plain: Math.min(...times.plain) };
}

/**
 * The same for what takes so long that the machine's speed changes between two runs: gives the round whose ratio is the
 * middle one.
 */
export async function middleRound(
  rounds: number,
  ours: () => Promise<number>,
  plain: () => Promise<number>,
): Promise<{ ours: number; plain: number }> {
  const times: { ours: number; plain: number }[] = [];
  for (let round = 0; round < rounds; round++) times.push({ plain: await plain(), ours: await ours() });
  times.sort((a, b) => a.ours / a.plain - b.ours / b.plain);
  return times[Math.floor(rounds / 2)]!;
}
