/** A host name or address of this computer itself, as a URL's `hostname` gives it. */
export function isLoopbackHost(host: string): boolean {
  return /^(.+\.)?localhost\.?$|^127(\.\d{1,3}){3}$|^\[?::1\]?$/i.test(host);
}

/** What a Chinese input method writes for the signs of an address. */
const CHINESE_SIGNS = /[！-～。、]/g;
const signOf = (sign: string): string =>
  ({ '。': '.', '、': '/' })[sign] ?? String.fromCharCode(sign.charCodeAt(0) - 0xfee0);

/** An address as it was meant: "127.0.0.1：7890" names a port. Behind the host such signs may belong to a page's name. */
export const plainAddress = (typed: string): string =>
  typed.replace(/^\s*(?:[a-z]+[:：][/／、]{2})?[^/?#]*/i, (start) => start.replace(CHINESE_SIGNS, signOf));
