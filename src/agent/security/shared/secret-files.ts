/**
 * Where secrets lie, and what becomes of a wish to see them: the one list from which all others are made. A path may begin
 * anywhere, "x/**" is a folder with all in it, and letter case doesn't count.
 */
export const SECRET_PLACES = {
  /** Nobody reads or writes them for the agent, whatever the user says. */
  refused: ['.env', '.env.*', '.env-*', '.env_*', '.env *', '.env[0-9]*', '.ssh/**'],

  /** Keys, and what well-known programs sign in with. */
  login: [
    // keys and what holds many of them
    'id_rsa, id_dsa, id_ecdsa, id_ed25519, id_ecdsa_sk, id_ed25519_sk, *.ppk, *.p12, *.pfx, *.jks, *.keystore, *.kdbx',
    '.gnupg/**, private-keys-v1.d/**, age/keys.txt, master.key, credentials/*.key, .password-store/**, keyrings/**, *.kwl',
    '*.keychain, *.keychain-db, Microsoft/Credentials/**, Microsoft/Protect/**, Microsoft/Vault/**, usersecrets/**',
    '.vault-token, .vault_pass, .vault_pass.txt, Bitwarden CLI/data.json, .config/op/config',
    // browsers, and programs that are made of one
    'logins.json, logins-backup.json, key4.db, cookies.sqlite, cookies.sqlite-wal, signedInUser.json, *.binarycookies',
    'Login Data, Login Data For Account, Web Data, Default/Cookies, Profile */Cookies, Network/Cookies, .config/*/Cookies',
    'Application Support/*/Cookies',
    // source code and packages
    '.git-credentials, git/credentials, .gitcookies, gh/hosts.yml, GitHub CLI/hosts.yml, glab-cli/config.yml, .config/hub',
    'tea/config.yml, github-copilot/*.json, .arcrc, .subversion/auth/**, Subversion/auth/**, .circleci/cli.yml',
    '.travis/config.yml, .pypirc, pypoetry/auth.toml, .gem/credentials, .cargo/credentials, .cargo/credentials.toml',
    'composer/auth.json, .composer/auth.json, .sbt/.credentials, .ivy2/.credentials, .m2/settings-security.xml',
    // clouds and containers
    '.aws/**, aws/credentials, .azure/**, .oci/**, .aliyun/**, .tccli/**, .hcloud/**, .volcengine/**, .qshell/**, .bluemix/**',
    '.ossutilconfig, .obsutilconfig, .cos.conf, .cos.yaml, .boto, .s3cfg, .mc/config.json, rclone.conf, .rclone.conf',
    '.kube/**, kubeconfig, *.kubeconfig, .dockercfg, .docker/config.json, containers/auth.json, helm/registry/config.json',
    'gcloud/*.db, gcloud/legacy_credentials/**, application_default_credentials.json, client_secret*.json',
    'credentials.tfrc.json, .pulumi/credentials.json, doctl/config.yaml, hcloud/cli.toml, scw/config.yaml, linode-cli',
    'com.vercel.cli/auth.json, .wrangler/config/default.toml, .cloudflared/**, .fly/config.yml, .railway/config.json',
    '.supabase/access-token, configstore/firebase-tools.json, configstore/snyk.json, stripe/config.toml, .expo/state.json',
    // data and models
    '.databrickscfg, .snowsql/config, .snowflake/**, .dbt/profiles.yml, .kaggle/kaggle.json, huggingface/token',
    'huggingface/stored_tokens, .huggingface/token, .modelscope/credentials/**, oauth_creds.json, .codex/auth.json',
    '.claude/.credentials.json, opencode/auth.json, mcp-config.json',
    // the network, mail and databases
    '.netrc, _netrc, .authinfo, .authinfo.gpg, .smbcredentials, .passwd-s3fs, .vnc/passwd, .htpasswd, confCons.xml',
    'filezilla/sitemanager.xml, filezilla/recentservers.xml, .msmtprc, msmtp/config, .mbsyncrc, .fetchmailrc',
    '.pgpass, pgpass.conf, .mylogin.cnf, .dbeaver/credentials-config.json',
  ].flatMap((line) => line.split(', ')),

  /** The same, as long as such a thing stands in them: projects have harmless ones, too. */
  maybe: [
    '*.env, .envrc, .dev.vars, secrets.json, secrets.toml, secrets.yml, secrets.yaml, credentials, credentials.json',
    'id_rsa*, id_dsa*, id_ecdsa*, id_ed25519*, *.pem, *.key, *.ovpn, service*account*.json, *-adminsdk-*.json',
    '.npmrc, .yarnrc, .yarnrc.yml, .bunfig.toml, bunfig.toml, pip.conf, pip.ini, .condarc, uv.toml',
    'gradle.properties, NuGet.Config, .m2/settings.xml, .terraformrc, terraform.rc, *.tfvars, *.tfstate',
    '.git/config, .gitconfig, .config/git/config, .hgrc, mercurial.ini, .sentryclirc, .curlrc, .wgetrc, my.cnf, .my.cnf',
    '.pg_service.conf, .offlineimaprc, .muttrc, *.remmina, WinSCP.ini, helm/repositories.yaml, sftp.json, ngrok.yml',
    'netlify/config.json, .claude.json, claude_desktop_config.json, mcp.json, .aider.conf.yml, .continue/config.json, .continue/config.yaml',
    '.profile, .bashrc, .bash_profile, .zshrc, .zshenv, .zprofile, config.fish, profile.ps1, *_profile.ps1',
    '.*_history, fish_history, .histfile, ConsoleHost_history.txt',
  ].flatMap((line) => line.split(', ')),
};

type Secrecy = keyof typeof SECRET_PLACES;

const EXAMPLE_NAME = '(?:example|sample|template|tmpl|tpl|dist|defaults?|schema)';
/** They show what a real one needs, and hold nothing. */
const EXAMPLE = new RegExp(`^(?:\\.env[._-](?:.*[._-])?${EXAMPLE_NAME}|${EXAMPLE_NAME}\\.env)$`, 'i');

export interface Secret {
  secrecy: Secrecy;
  /** The part of the path that says so: "gh/hosts.yml". */
  place: string;
  /** All that lies in it belongs to it. */
  isFolder: boolean;
}

const anyOf = (places: readonly string[]): string =>
  places.map((place) => place.replace(/[.+^$()]/g, '\\$&').replace(/\*/g, '[^/]*')).join('|');

/** What people, systems and our own backups add to the name of a copy, before its ending or behind it. */
const COPY_MARK = new RegExp(
  `(?<=[^/])(?:${[
    '~',
    '[-. _]{1,3}[([]?(?:copy|bak|backup|old|orig|save|swp)[)\\]]?(?: ?\\(?\\d+\\)?)?',
    '[-. _]{0,3}[([（]?(?:的?副本|拷贝|备份)[)\\]）]?(?: ?\\(?\\d+\\)?)?',
    '\\.[\\da-f]{6}(?:-\\d+)?',
    ' ?\\(\\d+\\)| \\d+',
  ].join('|')})(?=(?:\\.\\w+)?$)`,
  'i',
);

const EXPRESSIONS = Object.entries(SECRET_PLACES).map(([secrecy, places]) => {
  const folders = places.filter((place) => place.endsWith('/**')).map((place) => place.slice(0, -3));
  const files = places.filter((place) => !place.endsWith('/**'));
  const expression = new RegExp(
    `(?:^|/)(?:(?<folder>${anyOf(folders) || '(?!)'})(?=/|$)|(?<file>${anyOf(files)})$)`,
    'i',
  );
  return [secrecy as Secrecy, expression] as const;
});

const SECRET_FOLDERS = new RegExp(
  `(?:^|/)(?:${anyOf(
    Object.values(SECRET_PLACES).flatMap((places) => places.flatMap((place) => /^(.*)\/\*\*$/.exec(place)?.[1] ?? [])),
  )})/`,
  'i',
);
const LAST_NAMES = Object.values(SECRET_PLACES)
  .flat()
  .map((place) =>
    place
      .replace(/\/\*\*$/, '')
      .replace(/^.*\//, '')
      .toLowerCase(),
  );
const PLAIN_NAMES = new Set(LAST_NAMES);
const ENDINGS = new Set(LAST_NAMES.flatMap((name) => /^\*(\.[\w-]+)$/.exec(name)?.[1] ?? []));
const OTHER_NAMES = new RegExp(`^(?:${anyOf(LAST_NAMES.filter((name) => /.[*[]|^\*[^.]/.test(name)))})$`);
const MAY_BE_COPY = /[~()（ ]|copy|bak|old|orig|save|swp|副本|拷贝|备份|\.[\da-f]{6}/;

/** Whether a path could stand in the list. That most don't is soon seen. */
function mayBeSecret(path: string): boolean {
  const name = path.replace(/\/+$/, '').replace(/^.*\//s, '').toLowerCase();
  const fits = (last: string): boolean =>
    PLAIN_NAMES.has(last) || ENDINGS.has(last.slice(last.lastIndexOf('.'))) || OTHER_NAMES.test(last);
  return fits(name) || SECRET_FOLDERS.test(path) || (MAY_BE_COPY.test(name) && fits(name.replace(COPY_MARK, '')));
}

/** Windows opens ".env " and ".env:stream" as ".env". */
export const asOpened = (path: string, platform: string): string =>
  platform === 'win32' ? path.replace(/[. ]*(?::[^\\/]*)?$/, '') : path;

/** Whether a path leads to a secret. One that ends with "/" means a folder. */
export function secretIn(path: string, platform = 'linux'): Secret | null {
  const plain = asOpened(path, platform).replaceAll('\\', '/');
  if (!mayBeSecret(plain)) return null;
  const original = plain.replace(COPY_MARK, '');
  for (const [secrecy, expression] of EXPRESSIONS) {
    const { folder, file = '' } = (expression.exec(plain) ?? expression.exec(original))?.groups ?? {};
    const place = folder ?? file;
    if (place && !EXAMPLE.test(place)) return { secrecy, place, isFolder: folder !== undefined };
  }
  return null;
}

/** As a pattern that only fits itself. */
export const literally = (place: string): string => place.replace(/[\\*?[\]{}]/g, '\\$&');

/** Refused names that a pattern for hidden files may mean. */
const USUAL_NAMES = [
  '.env',
  '.ssh',
  ...'local development production staging test'.split(' ').map((name) => `.env.${name}`),
];

const MAX_PARTS = 200;
/** No name of a file is longer. */
const MAX_PATTERN = 1000;

/** A refused name that a wildcard pattern fits, or null. `live` is as long as `pattern`, blank where it is meant literally. */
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
