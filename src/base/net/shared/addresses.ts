/** A host name or address of this computer itself, as a URL's `hostname` gives it. */
export function isLoopbackHost(host: string): boolean {
  return /^(.+\.)?localhost\.?$|^127(\.\d{1,3}){3}$|^\[?::1\]?$/i.test(host);
}
