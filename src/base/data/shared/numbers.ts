/**
 * Reads an amount as people type it: "1,200.50" is 1200.5, "12元" is 12.
 * Gives null for anything that holds no finite number.
 */
export function readNumber(value: unknown): number | null {
  const number =
    typeof value === 'number' ? value : Number.parseFloat(String(value ?? '').replace(/(?<=\d),(?=\d{3}(?!\d))/g, ''));
  return Number.isFinite(number) ? number : null;
}

/** Rounded to `digits` decimals, halves away from zero, free of binary remainders such as 1.005. */
export function roundTo(value: number, digits: number): number {
  const factor = 10 ** digits;
  return (Math.sign(value) * Math.round(Math.abs(value) * factor + 1e-9)) / factor;
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}
