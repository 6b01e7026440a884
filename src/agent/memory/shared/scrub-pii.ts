export function maskMiddle(text: string, keepFirst: number, keepLast: number): string {
  const hidden = text.length - keepFirst - keepLast;
  return hidden > 0 ? text.slice(0, keepFirst) + '*'.repeat(hidden) + text.slice(text.length - keepLast) : text;
}

const MASKS: readonly (readonly [pattern: RegExp, mask: (found: string, ...parts: string[]) => string])[] = [
  [/([\w.+-]+)(@[\w-]+\.[\w.-]+)/g, (_, name, rest) => `${name!.length > 1 ? name![0] : ''}***${rest}`], // mail address
  [/(?<!\d)\d{17}[\dXx](?!\d)/g, (number) => maskMiddle(number, 4, 4)], // identity card
  [/(?<!\d)1[3-9]\d{9}(?!\d)/g, (number) => maskMiddle(number, 3, 4)], // mobile phone
  [/(?<!\d)\d{16,19}(?!\d)/g, (number) => maskMiddle(number, 4, 4)], // bank card
];

/** Hides what identifies a person: it has no place in what is kept about the user. */
export function scrubPII(text: string): string {
  return MASKS.reduce((masked, [pattern, mask]) => masked.replace(pattern, mask), text);
}
