/** A host name or address of this computer itself, as a URL's `hostname` gives it. */
export function isLoopbackHost(host: string): boolean {
  return /^(.+\.)?localhost\.?$|^127(\.\d{1,3}){3}$|^\[?::1\]?$/i.test(host);
}

/**
 * An address without what a Chinese input method writes for its signs: "127.0.0.1：7890" names a port. Behind the host such
 * signs may belong to a page's name.
 */
export const plainAddress = (typed: string): string =>
  typed.replace(/^\s*(?:[a-z]+[:：][/／、]{2})?[^/?#]*/i, (start) =>
    start.normalize('NFKC').replaceAll('。', '.').replaceAll('、', '/'),
  );
