/**
 * Where secrets lie, and what becomes of a wish to see them: the one list from which all others are made. A path may begin
 * anywhere, "x/**" is a folder with all in it, and letter case doesn't count.
 */
export const SECRET_PLACES = {
  /** Nobody reads or writes them for the agent, whatever the user says. */
  refused: ['.env', '.env.*', '.ssh/**'],

  /** Keys, and what well-known programs sign in with. */
  login: [
    // keys and what holds many of them
    'id_rsa, id_dsa, id_ecdsa, id_ed25519, id_ecdsa_sk, id_ed25519_sk, *.ppk, *.p12, *.pfx, *.jks, *.keystore, *.kdbx',
    '.gnupg/**, .password-store/**, keyrings/**, *.keychain, *.keychain-db, Microsoft/Credentials/**, Microsoft/Protect/**',
    'logins.json, key4.db, cookies.sqlite, Login Data, Login Data For Account, Default/Cookies, Network/Cookies, .vault-token',
    // source code and packages
    '.git-credentials, git/credentials, gh/hosts.yml, GitHub CLI/hosts.yml, glab-cli/config.yml, .config/hub, tea/config.yml',
    '.pypirc, .gem/credentials, .cargo/credentials, .cargo/credentials.toml, composer/auth.json, .composer/auth.json',
    // clouds and containers
    '.aws/**, aws/credentials, .azure/**, .oci/**, .aliyun/**, .tccli/**, .bluemix/**, .kube/**, .dockercfg',
    '.docker/config.json, containers/auth.json, gcloud/*.db, gcloud/legacy_credentials/**, .boto, .s3cfg',
    '.ossutilconfig, application_default_credentials.json, client_secret*.json, credentials.tfrc.json',
    '.pulumi/credentials.json, doctl/config.yaml, .databrickscfg, .snowsql/config, .kaggle/kaggle.json, huggingface/token',
    '.huggingface/token, com.vercel.cli/auth.json, .wrangler/config/default.toml, .fly/config.yml, rclone.conf',
    '.codex/auth.json, .claude/.credentials.json',
    // the network, mail and databases
    '.netrc, _netrc, .pgpass, pgpass.conf, .mylogin.cnf, .smbcredentials, .passwd-s3fs, .subversion/auth/**',
    'filezilla/sitemanager.xml, filezilla/recentservers.xml, .msmtprc, .fetchmailrc, .htpasswd',
  ].flatMap((line) => line.split(', ')),

  /** The same, as long as such a thing stands in them: projects have harmless ones, too. */
  maybe: [
    '.npmrc, .yarnrc, .yarnrc.yml, .bunfig.toml, bunfig.toml, .envrc, .git/config, .gitconfig, .config/git/config, .hgrc',
    'pip.conf, pip.ini, .condarc, uv.toml, gradle.properties, NuGet.Config, credentials, credentials.json',
    '.m2/settings.xml, .terraformrc, terraform.rc, *.tfvars, *.tfstate, my.cnf, .my.cnf, .curlrc, .wgetrc',
    '.*_history, fish_history, ConsoleHost_history.txt, WinSCP.ini, netlify/config.json, ngrok.yml, service-account*.json, *.pem, *.key, *.ovpn',
  ].flatMap((line) => line.split(', ')),
};

export type Secrecy = keyof typeof SECRET_PLACES;

/** They show what a real one needs, and hold nothing. */
const EXAMPLE = /^\.env\..*\b(?:example|sample|template|tmpl|tpl|dist|defaults?|schema)$/i;

export interface Secret {
  secrecy: Secrecy;
  /** The part of the path that says so: "gh/hosts.yml". */
  place: string;
  /** All that lies in it belongs to it. */
  isFolder: boolean;
}

const anyOf = (places: readonly string[]): string =>
  places.map((place) => place.replace(/[.+^$()]/g, '\\$&').replace(/\*/g, '[^/]*')).join('|');

const EXPRESSIONS = Object.entries(SECRET_PLACES).map(([secrecy, places]) => {
  const folders = places.filter((place) => place.endsWith('/**')).map((place) => place.slice(0, -3));
  const files = places.filter((place) => !place.endsWith('/**'));
  const expression = new RegExp(
    `(?:^|/)(?:(?<folder>${anyOf(folders) || '(?!)'})(?=/|$)|(?<file>${anyOf(files)})$)`,
    'i',
  );
  return [secrecy as Secrecy, expression] as const;
});

/** Windows opens ".env " and ".env:stream" as ".env". */
export const asOpened = (path: string, platform: string): string =>
  platform === 'win32' ? path.replace(/[. ]*(?::[^\\/]*)?$/, '') : path;

/** Whether a path leads to a secret. One that ends with "/" means a folder. */
export function secretIn(path: string, platform = 'linux'): Secret | null {
  const plain = asOpened(path, platform).replaceAll('\\', '/');
  for (const [secrecy, expression] of EXPRESSIONS) {
    const { folder, file = '' } = expression.exec(plain)?.groups ?? {};
    const place = folder ?? file;
    if (place && !EXAMPLE.test(place)) return { secrecy, place, isFolder: folder !== undefined };
  }
  return null;
}

/** As a pattern that only fits itself. */
export const literally = (place: string): string => place.replace(/[\\*?[\]{}]/g, '\\$&');

/** Names that a pattern for hidden files may mean. */
const USUAL_NAMES = [
  ...Object.values(SECRET_PLACES)
    .flat()
    .map((place) => place.replace(/\/\*\*$/, ''))
    .filter((name) => /^\.[^/]+$/.test(name)),
  ...['local', 'development', 'production', 'staging', 'test'].map((name) => `.env.${name}`),
];

const MAX_PARTS = 200;
/** No name of a file is longer. */
const MAX_PATTERN = 1000;

/** A secret name that a wildcard pattern fits, or null. `live` is as long as `pattern`, blank where it is meant literally. */
export function secretNameFitting(pattern: string, live = pattern): string | null {
  const parts = pattern.length > MAX_PATTERN ? null : wildcards(pattern, live);
  // Nobody writes such a name: it only hides what it fits.
  if (!parts || parts.length > MAX_PARTS) return '.env';
  const expression = new RegExp(`^${parts.join('')}$`, 'i');
  const usual = USUAL_NAMES.find((name) => expression.test(name));
  if (usual || !pattern.startsWith('.')) return usual ?? null;
  // Anything can stand behind ".env.".
  const fitsStart = parts.some((_, at) => new RegExp(`^${parts.slice(0, at + 1).join('')}$`, 'i').test('.env.'));
  return fitsStart && !EXAMPLE.test(pattern) ? pattern : null;
}

/** One expression for each character or wildcard. */
function wildcards(pattern: string, live: string): string[] {
  const parts: string[] = [];
  for (let at = 0; at < pattern.length; at++) {
    const set = /^(?:\[.[^\]]*\]|\{[^}]*\})/.exec(live.slice(at))?.[0];
    if (set) {
      parts.push(set.startsWith('[') ? '.' : '.*');
      at += set.length - 1;
    } else if (live[at] === '*') {
      if (parts.at(-1) !== '.*') parts.push('.*');
    } else parts.push(live[at] === '?' ? '.' : pattern[at]!.replace(/\W/, '\\$&'));
  }
  return parts;
}
