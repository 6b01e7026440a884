export type Random = () => number;

/** `length` random characters 0-9a-z. */
export function randomText(length: number, random: Random = Math.random): string {
  let text = '';
  while (text.length < length) text += Math.floor(random() * 36).toString(36);
  return text;
}

/**
 * Draws ids until one is free. Several records can be made within one millisecond,
 * and two with the same id would be edited, deleted and synced as one.
 */
export function newId(draw: () => string, taken: (id: string) => boolean): string {
  let id = draw();
  while (taken(id)) id = draw();
  return id;
}

/**
 * `prefix` + ms + "_" + 0..999. A taken one moves on to the next millisecond,
 * so that many records made at once still get different ids.
 */
export function timedId(
  prefix: string,
  now: number,
  taken: (id: string) => boolean,
  random: Random = Math.random,
): string {
  let ms = now;
  return newId(() => `${prefix}${ms++}_${Math.floor(random() * 1000)}`, taken);
}

/** `prefix` + ms. A taken one moves on to the next millisecond. */
export function msId(prefix: string, now: number, taken: (id: string) => boolean): string {
  let ms = now;
  return newId(() => `${prefix}${ms++}`, taken);
}
