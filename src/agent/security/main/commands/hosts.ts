import { nameSet } from '../../shared/program-words';

/** They go to the host that they are given. */
const VISITS = nameSet(
  'curl wget aria2c http https xh ssh mosh scp sftp ftp lftp telnet nc ncat netcat socat ping ping6 traceroute tracert mtr nslookup ' +
    'dig host whois yt-dlp youtube-dl lynx w3m links iwr irm invoke-webrequest invoke-restmethod test-netconnection',
);

/** These calls go out to hosts that their own settings name. */
const FETCHES = new RegExp(
  `^(?:${[
    'git (?:clone|fetch|pull|push|ls-remote|remote (?:add|set-url|update|show)|submodule (?:add|update)|lfs (?:pull|push|fetch))',
    '(?:npm|pnpm|yarn|bun) (?:i|ci|install|add|up|update|upgrade|outdated|audit|publish|view|info|show|search|login|whoami|create|init|dlx|x|exec)',
    'yarn$|npx|bunx|(?:pip3?|pipx|uv|poetry|pipenv|conda|mamba|gem|bundle|composer|cargo|go|cpan|luarocks) (?:install|add|get|update|upgrade|sync|fetch|search|download|publish|require|mod|pip|lock)',
    '(?:brew|port|apt|apt-get|dnf|yum|apk|zypper|pacman|snap|winget|choco|scoop) (?:install|update|upgrade|search|add|-S\\w*)',
    '(?:docker|podman) (?:pull|push|login|search|run|build|compose (?:up|pull|build))|helm|terraform (?:init|plan|apply)',
    '(?:gh|glab|aws|gcloud|gsutil|az|doctl|aliyun|ossutil|kubectl|heroku|fly|flyctl|vercel|netlify|firebase|supabase|wrangler|rclone|s3cmd)(?! --version)',
    'sendmail|mail|mutt|twine|openssl s_client',
  ].join('|')})(?= |$)`,
);

const ADDRESS = /\b(?!file:)[a-z][a-z\d+.-]*:\/\/[^\s'"<>|\\)]+/gi;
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

/** Where a program goes with these words. `isUnclear`: some of them will be known only when it runs. */
export function visitOf(name: string, words: readonly string[], isUnclear: boolean): Visit {
  const call = [name, ...words].join(' ');
  const visits = VISITS.has(name) || (name === 'rsync' && words.some((word) => /^[\w.@-]+:/.test(word)));
  const fetches = FETCHES.test(call);
  // A message may speak of an address.
  const addresses = name === 'git' && !fetches ? [] : words.flatMap((word) => word.match(ADDRESS) ?? []);
  const parts = visits || fetches ? words.flatMap((word) => word.split(/[=,]/)) : [];
  const hosts = [...addresses, ...parts.flatMap((part) => HOST.exec(part)?.[1] ?? [])];
  const getsList = /^(?:curl|wget|aria2c)$/.test(name) && words.some((word) => GIVES_LIST.test(word));
  const isRead = hosts.length > 0 && !isUnclear && !getsList;
  if (visits) return { hosts, unread: isRead ? null : 'given' };
  return { hosts, unread: hosts.length === 0 && fetches ? 'own' : null };
}
