/** Rounded to `digits` decimals, halves away from zero, free of binary remainders such as 1.005. */
export function roundTo(value: number, digits: number): number {
  const factor = 10 ** digits;
  return (Math.sign(value) * Math.round(Math.abs(value) * factor + 1e-9)) / factor;
}

export function clamp(value: number, min: number, max: number): number {
  return Math.min(max, Math.max(min, value));
}

/** A share in whole percent; 100 for nothing less than all. */
export const percentOf = (share: number): number => (share < 1 ? Math.min(99, Math.round(share * 100)) : 100);

/** "07", as in dates and times. */
export const twoDigits = (value: number): string => String(value).padStart(2, '0');

const SIZE_UNITS = ['B', 'KB', 'MB', 'GB'];

/** "12 B", "1.5 KB", "2.0 MB"; `isShort`: "2 MB". */
export function sizeText(bytes: number, isShort = false): string {
  const power = bytes < 1 ? 0 : Math.min(Math.floor(Math.log(bytes) / Math.log(1024)), SIZE_UNITS.length - 1);
  const size = (bytes / 1024 ** power).toFixed(power === 0 ? 0 : 1);
  return `${isShort ? Number(size) : size} ${SIZE_UNITS[power]}`;
}
