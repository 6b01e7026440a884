import type { SensitiveRule } from '../../../../shell/bridge/shared/types';

export const BUILTIN_PREFIX = 'sr-builtin-';

const YEAR_MONTH_DAY = '(?:18|19|20)\\d{2}(?:0[1-9]|1[0-2])(?:0[1-9]|[12]\\d|3[01])';
/** Vendors' prefixes begin a word. In escaped text the letter of "\n" can stand before them. */
const KEY_START = '(?:(?<![\\w-])|(?<=\\\\[a-z]))';
const KEYS = [
  'sk-[\\w-]{16,}',
  'gh[po]_[a-zA-Z\\d]{30,}',
  'github_pat_\\w{30,}',
  'npm_[a-zA-Z\\d]{36}',
  'AKIA[A-Z\\d]{16}',
  'xox[baprs]-[a-zA-Z\\d-]{10,}',
];

const AWS_CHARACTER = '[a-zA-Z\\d/+]';
const AWS_ID = '(?:AKIA|ASIA)[A-Z\\d]{16}';
/** It looks like any other text of its length: its name says what it is, or the id beside it. */
const AWS_SECRET =
  `(?<!${AWS_CHARACTER})(?=${AWS_CHARACTER}{40}(?!${AWS_CHARACTER}|=))` +
  `(?:(?<=(?:[sS]ecret_?[aA]ccess_?[kK]ey|SECRET_ACCESS_KEY)[\\s"'\\\\:=]{1,9})|(?<=${AWS_ID}[^]{0,100})|(?=[^]{40,140}${AWS_ID}))` +
  `${AWS_CHARACTER}{40}`;

/** With what is left of it where its end was cut off. Code that only looks for the first line has no key behind it. */
const PRIVATE_KEY =
  '-----BEGIN [A-Z ]*PRIVATE KEY-----(?:(?!-----END)[\\w+/=\\s\\\\:,.>|-]){16,}(?:-----END [A-Z ]*PRIVATE KEY-----)?';

const rule = (id: string, name: string, pattern: string, enabled = true): SensitiveRule => ({
  id: BUILTIN_PREFIX + id,
  name,
  capability: 'regex',
  pattern,
  decision: 'mask',
  enabled,
  source: 'builtin',
});

/** Their order decides between hits of the same place. Longer numbers, such as times in milliseconds, are none of them. */
export const BUILTIN_RULES: readonly SensitiveRule[] = [
  rule('id-card', '身份证号', `(?<!\\d)[1-9]\\d{5}${YEAR_MONTH_DAY}\\d{3}[\\dXx](?!\\d)`),
  rule('phone', '手机号', '(?:(?<!\\d)|(?<=(?<!\\d)(?:86|0086)))1[3-9]\\d{9}(?!\\d)'),
  rule('bank-card', '银行卡号', '(?<!\\w)62\\d{14,17}(?!\\w)'),
  rule('email', '邮箱地址', '[\\w.%+-]+@[a-zA-Z\\d.-]+\\.[a-zA-Z]{2,}', false),
  rule('api-key', 'API 密钥', `${KEY_START}(?:${KEYS.join('|')})|${AWS_SECRET}|${PRIVATE_KEY}`),
];
