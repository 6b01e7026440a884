/** "#" and three or six digits. In a style or a drawing, any other text from outside could carry an address to load. */
export function isHexColor(value: unknown): value is string {
  return typeof value === 'string' && /^#(?:[\da-f]{3}|[\da-f]{6})$/i.test(value);
}
