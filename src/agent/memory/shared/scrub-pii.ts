import { BANK_CARD, ID_CARD, MOBILE_PHONE } from '../../security/shared/personal-numbers';

export function maskMiddle(text: string, keepFirst: number, keepLast: number): string {
  const hidden = text.length - keepFirst - keepLast;
  return hidden > 0 ? text.slice(0, keepFirst) + '*'.repeat(hidden) + text.slice(text.length - keepLast) : text;
}

const MASKS: readonly (readonly [pattern: RegExp, mask: (found: string, ...parts: string[]) => string])[] = [
  [/([\w.+-]+)(@[\w-]+\.[\w.-]+)/g, (_, name, rest) => `${name!.length > 1 ? name![0] : ''}***${rest}`], // mail address
  [new RegExp(ID_CARD, 'g'), (number) => maskMiddle(number, 4, 4)],
  [/(?<!\d)\d{17}[\dXx](?!\d)/g, (number) => maskMiddle(number, 4, 4)], // one with a typing error
  [new RegExp(MOBILE_PHONE, 'g'), (number) => maskMiddle(number, 3, 4)],
  [new RegExp(BANK_CARD, 'g'), (number) => maskMiddle(number, 4, 4)],
  [/(?<!\d)\d{16,19}(?!\d)/g, (number) => maskMiddle(number, 4, 4)], // bank card of another country
];

/** Hides what identifies a person: it has no place in what is kept about the user. */
export function scrubPII(text: string): string {
  const plain = text.replace(/[０-９]/g, (digit) => String(digit.charCodeAt(0) - 0xff10));
  return MASKS.reduce((masked, [pattern, mask]) => masked.replace(pattern, mask), plain);
}
