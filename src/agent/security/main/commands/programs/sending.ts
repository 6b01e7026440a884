import type { Call } from '../calls';

/** Options that send more than an address, and those that say how it is asked for. */
const BODY = {
  curl: /^(?:-[a-zA-Z]*[dFT]$|-[dFT].|--(?:data(?:-[a-z]+)*|json|form(?:-[a-z]+)*|upload-file)(?:=|$))/,
  wget: /^--(?:post|body)-(?:data|file)(?:=|$)/,
};
const METHOD = /^(?:-[a-zA-Z]*X|--request|--method)=?([a-zA-Z]*)$/;
/** With them, the data becomes a part of the address. */
const ONLY_ASKS = /^(?:-[a-zA-Z]*G|--get)$/;
const PLAIN_METHOD = /^(?:get|head|options)$/i;
/** `http` takes a method and fields as plain words. */
const FIELD = /^(?:(?!GET$|HEAD$|OPTIONS$)[A-Z]+$|[\w.-]+(?::?=|@))/;

/** Whether `curl` or a program like it sends a body or a file. */
export function sendsBody({ name, words, input }: Call): boolean {
  const texts = words.map(({ text }) => text);
  if (name !== 'curl' && name !== 'wget') return input !== null || texts.some((text) => FIELD.test(text));
  const at = texts.findIndex((text) => METHOD.test(text));
  const method = at < 0 ? undefined : METHOD.exec(texts[at]!)![1] || texts[at + 1];
  if (method !== undefined) return !PLAIN_METHOD.test(method);
  return texts.some((text) => BODY[name].test(text)) && !texts.some((text) => ONLY_ASKS.test(text));
}
