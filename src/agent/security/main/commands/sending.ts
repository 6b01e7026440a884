import { nameSet } from '../../shared/program-words';

/** What they get as input goes to the host that they are given. */
const SENDS_INPUT = nameSet('ssh nc ncat netcat socat telnet ftp lftp sftp');

/** Options of `curl` and `wget` that send more than an address, and those that say how it is asked for. */
const BODY = {
  curl: /^(?:-[a-zA-Z]*[dFT]$|-[dFT].|--(?:data(?:-[a-z]+)*|json|form(?:-[a-z]+)*|upload-file)(?:=|$))/,
  wget: /^--(?:post|body)-(?:data|file)(?:=|$)/,
};
const METHOD = /^(?:-[a-zA-Z]*X|--request|--method)=?([a-zA-Z]*)$/;
/** With them, the data becomes a part of the address. */
const ONLY_ASKS = /^(?:-[a-zA-Z]*G|--get)$/;
const PLAIN_METHOD = /^(?:get|head|options)$/i;

/** Options that don't take the next word. */
const FLAG =
  /^-[#0-346afgGiIjJklLMnNOpqsSvZ]+$|^--(?:no-.*|silent|show-error|fail(?:-with-body|-early)?|location|insecure|include|head|get|compressed|verbose|quiet|globoff|http\S*|ipv\d|remote-name|progress-bar|\S+=.*)$/;

const OWN_COMPUTER = /^(?:localhost|.+\.localhost|127(?:\.\d+){1,3}|0\.0\.0\.0|\[::1?\])$/;

/**
 * The other computers that a program sends a body or a file to, by name; "?" for one that can't be told. A download sends
 * nothing. `getsInput`: something is piped or written into it.
 */
export function receiversOf(name: string, words: readonly string[], getsInput: boolean): string[] {
  if (!sends(name, words, getsInput)) return [];
  const operands = words.filter((word, at) => !word.startsWith('-') && (at === 0 || !takesNext(words[at - 1]!)));
  const named = words.flatMap(
    (word, at) =>
      /^--url=?(.*)$/
        .exec(word)
        ?.slice(1)
        .map((url) => url || words[at + 1]!) ?? [],
  );
  // Behind the host stand commands, or what is sent.
  const addresses = [
    ...named,
    ...(/^(?:curl|wget)$/.test(name) ? operands : operands.filter((word) => !isMethod(word)).slice(0, 1)),
  ];
  const hosts = [...new Set(addresses.map(hostOf))];
  return hosts.length > 0 ? hosts.filter((host) => !OWN_COMPUTER.test(host)) : ['?'];
}

const takesNext = (word: string): boolean => word.startsWith('-') && !FLAG.test(word);
const isMethod = (word: string): boolean => /^[A-Z]+$/.test(word);

function sends(name: string, words: readonly string[], getsInput: boolean): boolean {
  if (SENDS_INPUT.has(name)) return getsInput;
  if (/^(?:https?|xh)$/.test(name))
    return (
      getsInput || words.some((word) => (isMethod(word) && !PLAIN_METHOD.test(word)) || /^[\w.-]+(?::?=|@)/.test(word))
    );
  if (name !== 'curl' && name !== 'wget') return false;
  const method = words.flatMap(
    (word, at) =>
      METHOD.exec(word)
        ?.slice(1)
        .map((given) => given || words[at + 1]) ?? [],
  )[0];
  if (method !== undefined) return !PLAIN_METHOD.test(method);
  return words.some((word) => BODY[name].test(word)) && !words.some((word) => ONLY_ASKS.test(word));
}

/** "me@host:folder" and "host/path" name hosts, too. */
function hostOf(address: string): string {
  const url = /^[a-z][a-z\d+.-]*:\/\//i.test(address)
    ? address
    : `http://${address.replace(/(?<=[a-z]):(?!\d).*$/i, '')}`;
  return /[$`]/.test(address) || !URL.canParse(url) ? '?' : new URL(url).hostname;
}
