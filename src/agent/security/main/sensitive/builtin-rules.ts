import type { SensitiveRule } from '../../../../shell/bridge/shared/types';
import { BANK_CARD, ID_CARD, MOBILE_PHONE } from '../../shared/personal-numbers';

export const BUILTIN_PREFIX = 'sr-builtin-';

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

/** Their order decides between hits of the same place. */
export const BUILTIN_RULES: readonly SensitiveRule[] = [
  rule('id-card', '身份证号', ID_CARD),
  rule('phone', '手机号', MOBILE_PHONE),
  rule('bank-card', '银行卡号', BANK_CARD),
  rule('email', '邮箱地址', '[\\w.%+-]+@[a-zA-Z\\d.-]+\\.[a-zA-Z]{2,}', false),
  rule('api-key', 'API 密钥', `${KEY_START}(?:${KEYS.join('|')})|${AWS_SECRET}|${PRIVATE_KEY}`),
];
