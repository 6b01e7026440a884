/*
 * Checks what masking leaves readable, by key name, in free text and in argument lists, and then
 * where the size limits fall. sanitizeForLog and maskSecrets share one recursive walk and differ
 * only in their limits, so the list of arguments and the oversized value run through maskSecrets
 * too. The text cases hold both sides of the rule: logins are replaced while the words around them
 * stay as they were.
 */
import { expect, test } from 'vitest';
import { maskSecrets, sanitizeForLog } from './sanitize';

test('values under secret-looking names are masked, counts and ordinary words stay', () => {
  const secret = ['apiKey', 'api_key', 'refresh_token', 'Authorization', 'X-Auth-Token', 'accessToken'];
  const alsoSecret = ['clientSecret', 'visionApiKey', 'privateKey', 'APIKey', 'userPassword'];
  const open = ['tokenUsage', 'tokens', 'maxTokens', 'author', 'oauth', 'keyboard'];
  // All keys carry the same 7, so only the name can decide. The filter below keeps what is still
  // 7, and the comparison also fixes the order.
  const masked = sanitizeForLog(Object.fromEntries([...secret, ...alsoSecret, ...open].map((key) => [key, 7])));
  expect(Object.entries(masked as object).filter(([, value]) => value === 7)).toEqual(open.map((key) => [key, 7]));
});

test.each([
  ['token sk-abcdefgh here', 'token sk-*** here'],
  ['sk-abcdefg', 'sk-abcdefg'],
  ['Authorization: Bearer abc.def-123', 'Authorization: Bearer ***'],
  ['GET https://api.example/v1?city=3&key=abc123#x', 'GET https://api.example/v1?city=3&key=***#x'],
  ['/cb?access_token=abc&state=1', '/cb?access_token=***&state=1'],
  ['git clone https://me:p@ss@host/a@b', 'git clone https://***@host/a@b'],
  ['curl -u me:hunter2 x', 'curl -u *** x'],
  ['mysql --password hunter2 -u me', 'mysql --password *** -u me'],
  ['DB_PASSWORD="hunter2" npm start', 'DB_PASSWORD="***" npm start'],
  ['{"clientSecret": "a b", "tokens": 5}', '{"clientSecret": "***", "tokens": 5}'],
  ['Cookie: a=1; b=2\nHost: x', 'Cookie: ***\nHost: x'],
  ['{\\"api_key\\":\\"abc\\"}', '{\\"api_key\\":\\"***\\"}'],
  ['the token is gone, auth failed', 'the token is gone, auth failed'],
])('%s', (text, masked) => expect(sanitizeForLog(text)).toBe(masked));

test('in a list of arguments the value behind a secret option is masked', () => {
  // `-u` counts only with a colon in its value, so `me:hunter2` is masked while `me` behind
  // `--user` stays.
  const args = ['x', '--token', 'hdr-7Q2', '-u', 'me:hunter2', '--api-key', 'a b', '--user', 'me', '--port', '80'];
  const shown = ['x', '--token', '***', '-u', '***', '--api-key', '***', '--user', 'me', '--port', '80'];
  expect([sanitizeForLog({ args }), maskSecrets(args)]).toEqual([{ args: shown }, shown]);
});

test('size is bounded: 9th level, 30 items, 81 keys', () => {
  // The outermost object has depth 0, so `deep(8)` puts 'end' at depth 8, which is still allowed;
  // with 9 it lands at depth 9 and is replaced.
  const deep = (levels: number): unknown => (levels === 0 ? 'end' : { in: deep(levels - 1) });
  expect(JSON.stringify(sanitizeForLog(deep(8)))).toContain('end');
  expect(JSON.stringify(sanitizeForLog(deep(9)))).toContain('[max-depth]');
  expect(sanitizeForLog(Array(31).fill(1))).toHaveLength(30);
  // Of k0 to k81 the first 81 stay, k80 being the last; the marker is added as an extra entry in
  // place of k81.
  const wide = sanitizeForLog(Object.fromEntries(Array.from({ length: 82 }, (_, i) => [`k${i}`, i]))) as object;
  expect(Object.entries(wide).slice(80)).toEqual([
    ['k80', 80],
    ['...', '[truncated]'],
  ]);
  const whole = maskSecrets({ list: Array(31).fill('sk-abcdefgh'), deep: deep(9) });
  expect(whole).toEqual({ list: Array(31).fill('sk-***'), deep: deep(9) });
});
