/** Where a response leads on; null when nowhere. Servers write it in UTF-8, `Headers` reads each byte as a character. */
export function locationOf({ headers }: Response): string | null {
  const location = headers.get('location');
  if (!location) return null;
  try {
    return new TextDecoder('utf-8', { fatal: true }).decode(Uint8Array.from(location, (byte) => byte.charCodeAt(0)));
  } catch {
    return location;
  }
}
