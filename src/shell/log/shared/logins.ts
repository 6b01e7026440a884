import { CREDENTIAL_PATTERNS } from './credentials';

const HIDDEN = '***';

/** Names of values that are kept out of logs, as whole words: "api_key" and "X-Auth-Token", but not "tokens". */
const SECRET_WORDS =
  /(?:^|[_.-])(?:secret|token|password|passwd|passphrase|credentials?|auth|authorization|bearer|cookies?|(?:api|private|access)[_-]?key)(?:$|[_.-])|(?:password|passwd|secret|token|apikey)$/i;
/** They may as well stand for a folder or a count. */
const UNSURE_WORDS = /(?:^|[_.-])(?:pass|pwd|passcode|requirepass)$/i;
/** So may these, but not with a value that nobody would think of. */
const KEY_WORDS = /[a-z\d][_.-]key$/i;
const CHINESE_NAMES = '密码|口令|令牌|密钥|秘钥|授权码|验证码|(?:token|password|secret)(?=[ \\t]*[是为改设])';

/** Camel case counts as separate words, so that accessToken and visionApiKey are secrets, too. */
const wordsOf = (name: string): string => name.replace(/([a-z0-9])(?=[A-Z])|([A-Z])(?=[A-Z][a-z])/g, '$1$2_');

export function isSecret(name: string, value: unknown): boolean {
  if (/^token_?usage$/i.test(name)) return false;
  const words = wordsOf(name);
  if (SECRET_WORDS.test(words)) return true;
  if (KEY_WORDS.test(words)) return typeof value === 'string' && isRandom(value);
  return (
    UNSURE_WORDS.test(words) &&
    typeof value === 'string' &&
    !/^(?:[~/\\.]|[a-z]:[\\/]|\d+$|true$|false$|$)/i.test(value)
  );
}

/** In quotes, escaped or not, all up to the same again or the end of the line; else one word as a shell takes it. */
const VALUE =
  /(?:(?:Bearer|Basic|Token)\s+)?(?:(\\*["'`])([^\r\n]*?)(?:(?<!\\)\1|(?=[\r\n]|$))|((?:[^\s"'`\\,;&|<>]|\\{1,2}[^\w\s"'`\\]|,(?![\w.-]*[=:])(?=[^\s,"'`\\]))+))/iy;

const NOTHING = /^(?:null|undefined|none|true|false|[{([]*)$/i;

/** Of `set "TOKEN=a b"`: the quotes hold name and value. */
function restOfWord(text: string, start: number, at: number): string {
  const [, quote] = /[\s=](["'])$/.exec(text.slice(Math.max(0, start - 2), start)) ?? [];
  const end = quote ? text.indexOf(quote, at) : -1;
  const rest = end < 0 ? '' : text.slice(at, end);
  return /[\r\n\\]/.test(rest) ? '' : rest;
}

/** What stands behind a name, and where. */
function valueBehind(text: string, start: number, behind: number): { value: string; at: number } {
  VALUE.lastIndex = behind;
  const [whole = '', quote = '', quoted, bare = ''] = VALUE.exec(text) ?? [];
  const rest = quoted === undefined && restOfWord(text, start, behind);
  if (rest) return { value: rest, at: behind };
  const value = quoted ?? bare.replace(/[)\]}]+$/, '');
  return { value, at: behind + whole.indexOf(quote + (quoted ?? bare)) + quote.length };
}

/** Hides the value behind each start that names a secret. */
function hideBehind(text: string, start: RegExp, names: (found: RegExpExecArray, value: string) => boolean): string {
  let hidden = '';
  let done = 0;
  start.lastIndex = 0;
  for (let found = start.exec(text); found; found = start.exec(text)) {
    const { value, at } = valueBehind(text, found.index, start.lastIndex);
    if (NOTHING.test(value) || !names(found, value)) {
      // What looks like its value may itself name one: `"command": "TOKEN=x"`.
      start.lastIndex = found.index + Math.max(1, found[1]!.length);
      continue;
    }
    hidden += text.slice(done, at) + HIDDEN;
    done = at + value.length;
    start.lastIndex = done;
  }
  return hidden + text.slice(done);
}

const NAME = '[a-z_][\\w.-]{1,60}';
const namesSecret = ([, , name]: RegExpExecArray, value: string): boolean => isSecret(name!, value);
const isRandom = (value: string): boolean => /^(?=.*\d)(?=.*[a-z])[\w+/=.-]{8,}$/i.test(value);
const isVariable = (name: string): boolean => /^[A-Z][A-Z\d]*_[A-Z\d_]+$/.test(name);

/** `password: x`, `"apiKey":"x"`, `API_KEY=x`, `'token' => 'x'`, `<password>x`. */
const NAMED = new RegExp(`(?<![\\w-])(-{0,2}(${NAME}))(?:\\\\*["'])?[ \\t]*(?:=>|:=|[:=>：])[ \\t]*`, 'gi');
/** `--token x`, `"--token", "x"`. */
const OPTION = new RegExp(`(?<![\\w-])(--?(${NAME}))(?:[ \\t]+|\\\\*["'][ \\t]*,[ \\t]*)(?!-)`, 'gi');
/** `npm config set //x/:_authToken x`. */
const BESIDE = new RegExp(`(?<![\\w-])((${NAME}))[ \\t]+(?!-)`, 'gi');
/** `{"name": "DB_PASSWORD", "value": "x"}`, in JSON, YAML and XML. */
const IN_PAIR = new RegExp(
  `\\b((?:name|key)\\\\*["']?\\s*[:=]\\s*\\\\*["']?(${NAME}))\\\\*["']?[\\s,]*\\\\*["']?value\\\\*["']?\\s*[:=][ \\t]*`,
  'gi',
);
const IN_CHINESE = new RegExp(`((${CHINESE_NAMES}))[ \\t]*(?:[:：=]|是|为|改成|设为)?[ \\t]*(?=["'\\x21-\\x7e])`, 'gi');
const IN_SQL = /\b((identified\s+by|password))[ \t]+(?=["'])/gi;
const IN_ENGLISH = /\b((password|passphrase|passcode))[ \t]+(?:is|was|to)?[ \t]*/gi;
/** Programs that take a password behind a single letter, with their letters. */
const SHORT_OPTIONS: readonly (readonly [programs: string, letters: string])[] = [
  [
    'mysql\\w*|mariadb[\\w-]*|sshpass|redis-cli|(?:docker|podman|az)\\s+login|7z\\w?|unzip|zip|mongo\\w*|sqlcmd|ldap\\w+',
    '[pPaw]',
  ],
  ['mosquitto_\\w+|cqlsh|twine|bcp|osql|rdesktop|user(?:add|mod)|(?:un)?rar', 'h?[pP]'],
  ['plink|pscp|psftp', 'pw'],
  ['openssl', '[kK](?=\\s)'],
  ['ssh-keygen', '[NP](?=\\s)'],
  ['security\\s+add-\\S+', 'w'],
  ['keytool|jarsigner', '\\w+pass'],
];
const IN_CALL = '[^\\r\\n|;&]{0,300}?\\s';
const SHORT_OPTION = new RegExp(
  `(?<![\\w-])((${SHORT_OPTIONS.map(([programs, letters]) => `(?:${programs})\\b${IN_CALL}-${letters}`).join('|')}))[ \\t]*(?![-\\s*])`,
  'g',
);
const READS_LOGIN = '(?:\\s-S\\b|passwd|kinit|-stdin|-fd\\b|--with-token)';
const TO_PROGRAM = new RegExp(
  `\\b(echo|printf)[ \\t]+(?:-n[ \\t]+)?(?=[^|\\r\\n]{1,200}\\|[^|\\r\\n]{0,200}${READS_LOGIN})|(?<=${READS_LOGIN}[^|\\r\\n]{0,100})(<<<)[ \\t]*`,
  'g',
);

/** A text without the logins in it, in whatever form people and programs write them. */
export function hideLogins(text: string): string {
  let hidden = text
    .replace(/sk-[\w-]{8,}/g, `sk-${HIDDEN}`)
    .replace(/Bearer\s+[\w.~+/=-]{8,}/g, `Bearer ${HIDDEN}`)
    .replace(/(\bDigest\s+)\w+=[^\r\n]+/g, `$1${HIDDEN}`)
    .replace(/\b(?:eyJ[\w-]+\.eyJ[\w-]+\.[\w-]*|AIza[\w-]{30,}|glpat-[\w-]{16,}|hf_\w{20,})/g, HIDDEN)
    // Who knows such an address may write there.
    .replace(/(\bbot\d{6,}:|hooks\.slack\.com\/services\/|\/bot\/v2\/hook\/)[\w/-]{16,}/g, `$1${HIDDEN}`);
  for (const [, pattern] of CREDENTIAL_PATTERNS) hidden = hidden.replace(new RegExp(pattern, 'gs'), HIDDEN);
  hidden = hideInAddresses(hidden)
    .replace(/(\s(?:-[uU]|--(?:proxy-)?user)[\s=]*)(\\*["'])[^"':%\r\n]{1,100}[:%].*?\2/g, `$1$2${HIDDEN}$2`)
    .replace(/(\s(?:-[uUa]|--(?:proxy-)?user)[\s=]*)[^\s"':%]+[:%][^\s"']+/g, `$1${HIDDEN}`)
    .replace(/(\s-b[ \t]*\\*["']?[\w.-]+=)[^\s"']+/g, `$1${HIDDEN}`)
    .replace(/(cookie["']?\s*:\s*)[^\r\n]+/gi, `$1${HIDDEN}`);
  hidden = hideBehind(hidden, IN_PAIR, namesSecret);
  hidden = hideBehind(hidden, NAMED, namesSecret);
  hidden = hideBehind(hidden, OPTION, namesSecret);
  hidden = hideBehind(
    hidden,
    BESIDE,
    (found, value) => (isRandom(value) || isVariable(found[2]!)) && namesSecret(found, value),
  );
  hidden = hideBehind(hidden, IN_CHINESE, (_, value) => /[\x21-\x7e]{3}/.test(value));
  hidden = hideBehind(hidden, IN_SQL, () => true);
  hidden = hideBehind(hidden, IN_ENGLISH, (_, value) => /\d/.test(value));
  // An old and a new one may stand in the same call.
  for (let pass = 0; pass < 2; pass++) hidden = hideBehind(hidden, SHORT_OPTION, () => true);
  return hideBehind(hidden, TO_PROGRAM, () => true);
}

function hideInAddresses(text: string): string {
  return (
    text
      .replace(/(:\/\/)[^\s/?#@:"']{0,200}:[^\s/?#"']{0,300}@/g, `$1${HIDDEN}@`)
      // A password with a slash, and one that was cut off before its end.
      .replace(/(:\/\/)[^\s/?#@:"']{0,200}:(?!\d+(?:[/?#\s"']|$))[^\s"'@]{0,300}@/g, `$1${HIDDEN}@`)
      .replace(/(:\/\/)[^\s/?#@:"']{1,200}:(?!\d+(?:\D|$))[^\s/?#"'@]{1,300}(?=…|\.\.\.|$)/g, `$1${HIDDEN}`)
      .replace(/(https?:\/\/)[^\s/?#@:"']{12,}@/g, `$1${HIDDEN}@`)
      .replace(/(?<=^|[\s="'])[\w.-]{1,100}:[^\s"'@/]{1,200}@(?=[\w.-]{1,200}[:/])/g, `${HIDDEN}@`)
      .replace(/([?&#]([\w.-]+)=)([^&#\s"'<>]+)/g, (part, start: string, name: string, value: string) =>
        /key$|^sig(?:nature)?$|-signature$/i.test(name) || isSecret(name, value) ? `${start}${HIDDEN}` : part,
      )
  );
}
