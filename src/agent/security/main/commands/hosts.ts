import type { Call } from './calls';
import { fits } from './programs/fits';
import { isOpen } from './values';

const ADDRESS = /\b(?!file:)[a-z][a-z\d+.-]{0,20}:\/\/[^\s'"<>|\\)]+/gi;
/** A host without more: "me@a.example:x", "a.example/x". */
const HOST = /^(?:[\w.-]+@)?([\w-]+(?:\.[\w-]+)+|localhost|\[[\da-f:.]+\])\.?(?=[:/?#]|$)/i;
/** A file with addresses, or with settings. */
const GIVES_LIST = /^(?:-i|-K|--input-file|--config)/;

export interface Visit {
  /** Addresses, or names of hosts. */
  hosts: string[];
  /** It goes to a host that can't be read: one that it is given, or one from its own settings. */
  unread: 'given' | 'own' | null;
}

/** Where a program goes. `isUnclear`: some of its words will be known only when it runs. */
export function visitOf(call: Call, isUnclear: boolean): Visit {
  const { name, own, row } = call;
  const words = own.map(({ text }) => text);
  const [visits, fetches] = [fits(row.visits, call), fits(row.fetches, call)];
  // A message may speak of an address.
  const addresses = name === 'git' && !fetches ? [] : words.flatMap((word) => word.match(ADDRESS) ?? []);
  const parts = visits || fetches ? words.flatMap((word) => word.split(/[=,]/)) : [];
  const hosts = [...addresses, ...parts.flatMap((part) => HOST.exec(part)?.[1] ?? [])];
  const getsList = /^(?:curl|wget|aria2c)$/.test(name) && words.some((word) => GIVES_LIST.test(word));
  if (visits) return { hosts, unread: hosts.length > 0 && !isUnclear && !getsList ? null : 'given' };
  return { hosts, unread: hosts.length === 0 && fetches ? 'own' : null };
}

const OWN_COMPUTER = /^(?:localhost|.+\.localhost|127(?:\.\d+){1,3}|0\.0\.0\.0|\[::1?\])$/;
/** Options that don't take the next word. */
const FLAG =
  /^-[#0-346afgGiIjJklLMnNOpqsSvZ]+$|^--(?:no-.*|silent|show-error|fail(?:-with-body|-early)?|location|insecure|include|head|get|compressed|verbose|quiet|globoff|http\S*|ipv\d|remote-name|progress-bar|\S+=.*)$/;

/**
 * The other computers that a program sends a body or a file to, by name; "?" for one that can't be told. A download sends
 * nothing.
 */
export function receiversOf(call: Call): string[] {
  const { name, own, platform, row } = call;
  if (!fits(row.sends, call)) return [];
  const takesNext = (text = ''): boolean => text.startsWith('-') && !FLAG.test(text);
  const operands = own.filter(({ text }, at) => !text.startsWith('-') && !takesNext(own[at - 1]?.text));
  // Of others, what is sent stands behind the host.
  const isMany = name === 'curl' || name === 'wget';
  const given = isMany ? operands : operands.filter(({ text }) => !/^[A-Z]+$/.test(text)).slice(0, 1);
  const named = own.filter((_, at) => own[at - 1]?.text === '--url');
  const hosts = new Set([...named, ...given].map((word) => (isOpen(word, platform) ? '?' : hostOf(word.text))));
  return hosts.size > 0 ? [...hosts].filter((host) => !OWN_COMPUTER.test(host)) : ['?'];
}

/** "me@host:folder" and "host/path" name hosts, too. */
function hostOf(address: string): string {
  const isUrl = /^[a-z][a-z\d+.-]*:\/\//i.test(address);
  const url = isUrl ? address : `http://${address.replace(/(?<=[a-z]):(?!\d).*$/i, '')}`;
  return URL.canParse(url) ? new URL(url).hostname : '?';
}
