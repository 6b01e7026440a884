/** Parts of a model's name and the tokens that it takes in; the first hit counts. */
const WINDOWS: readonly (readonly [part: string, tokens: number])[] = [
  ['v4', 1_000_000],
  ['deepseek-flash', 1_000_000],
  ['r1', 65_536],
  ['deepseek', 65_536],
  ['gpt-4', 128_000],
  ['claude', 200_000],
];

/** How many tokens a model takes in, as its name tells. */
export function contextWindow(model: string): number {
  const name = model.toLowerCase();
  return WINDOWS.find(([part]) => name.includes(part))?.[1] ?? 128_000;
}
