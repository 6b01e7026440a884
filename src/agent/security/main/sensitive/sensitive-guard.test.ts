import { mkdirSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, test } from 'vitest';
import type { SensitiveRule } from '../../../../shell/bridge/shared/types';
import {
  FAILED_PLACEHOLDER,
  hideTokens,
  lastTokenNumber,
  newSessionMap,
  tokensIn,
  unmask,
} from '../../shared/session-map';
import type { AuditFields } from '../ledger/audit-log';
import { findPatterns } from './patterns';
import { SensitiveGuard, type SensitiveGuardOptions } from './sensitive-guard';

const PHONE = '13800138000';
const ID_CARD = '110101199001011237';
const AWS_ID = `AKIA${'1A2B'.repeat(4)}`;
const AWS_SECRET = 'wJalrXUtnFEMI/K7MDENG/bPxRfiCYEXAMPLEKEY';
const PRIVATE_KEY = `-----BEGIN RSA PRIVATE KEY-----\n${'aB1+'.repeat(16)}\n${'cD2/'.repeat(9)}==\n-----END RSA PRIVATE KEY-----`;
const KEY = `sk-${'a1b2'.repeat(6)}`;

let userData: string;
let audited: AuditFields[];

beforeEach(() => {
  userData = mkdtempSync(join(tmpdir(), 'lorwen-sensitive-'));
  audited = [];
});

const cipher = {
  encrypt: (text: string) => Buffer.from(text).reverse().toString('base64'),
  decrypt: (text: string) => Buffer.from(text, 'base64').reverse().toString(),
};

const open = (options: Partial<SensitiveGuardOptions> = {}): SensitiveGuard =>
  new SensitiveGuard({
    userData,
    cipher,
    auditRecord: (fields) => audited.push(fields),
    findPatterns: async (search) => findPatterns(search),
    ...options,
  });

const rule = (id: string, more: Partial<SensitiveRule>): SensitiveRule => ({
  id,
  name: id,
  capability: 'keyword',
  decision: 'mask',
  enabled: true,
  source: 'user',
  ...more,
});
const mask = async (guard: SensitiveGuard, text: string): Promise<string> => (await guard.maskOut(text)).text;

test.each([
  [`打${PHONE}找我，或 ${PHONE}、13900139000`, '打[[SEC:0001]]找我，或 [[SEC:0001]]、[[SEC:0002]]'],
  [`+86${PHONE} 0086${PHONE}`, '+86[[SEC:0001]] 0086[[SEC:0001]]'],
  ['１３８００１３８０００。', '[[SEC:0001]]。'],
  [`${ID_CARD}号`, '[[SEC:0001]]号'],
  ['卡 6222021234567890123', '卡 [[SEC:0001]]'],
  [`key=${KEY}; a\\n${KEY}`, 'key=[[SEC:0001]]; a\\n[[SEC:0001]]'],
  [`https://github_pat_${'a1B2'.repeat(5)}_${'a1B2'.repeat(15)}@github.com`, 'https://[[SEC:0001]]@github.com'],
  [`//npm.x/:_authToken=npm_${'a1B2'.repeat(9)}`, '//npm.x/:_authToken=[[SEC:0001]]'],
  [`aws_access_key_id=${AWS_ID}\naws_secret=${AWS_SECRET}`, 'aws_access_key_id=[[SEC:0001]]\naws_secret=[[SEC:0002]]'],
  [`{\\"SecretAccessKey\\": \\"${AWS_SECRET}\\"}`, '{\\"SecretAccessKey\\": \\"[[SEC:0001]]\\"}'],
  [`a\n${PRIVATE_KEY}\nb`, 'a\n[[SEC:0001]]\nb'],
  [JSON.stringify(PRIVATE_KEY), '"[[SEC:0001]]"'],
  [`${PRIVATE_KEY.slice(0, 90)}`, '[[SEC:0001]]'],
  [`commit ${'0a1b2c3d'.repeat(5)} if (text.includes('-----BEGIN PRIVATE KEY-----')) return;`, null],
  [`txn_1767170000000_12 at 1767170000000 risk-${'a'.repeat(20)} x@y.cn`, null],
])('%s is sent as %s', async (text, sent) => expect(await mask(open(), text)).toBe(sent ?? text));

test('words and vault entries are found in any case and width, in their place', async () => {
  const guard = open();
  guard.saveUserRule(rule('home', { keywords: ['Elm Street', ''] }));
  expect(guard.saveEntry(null, '服务器', 'Hunter２')).toMatchObject({
    ok: true,
    id: expect.stringMatching(/^ve-[\da-f]{12}$/),
  });
  expect(guard.saveEntry('blank', '空', '  ')).toMatchObject({ ok: false });
  const text = 'İİ ELM STREET\n  hunter2 ｈｕｎｔｅｒ２';
  expect(await mask(open(), text)).toBe('İİ [[SEC:0001]]\n  [[SEC:0002]] [[SEC:0003]]');
  const stored =
    readFileSync(join(userData, 'security', 'vault.bin'), 'utf8') + JSON.stringify([audited, guard.listEntries()]);
  expect(stored).not.toMatch(/hunter/i);
});

test.each([
  ['138 1234 5678 或 138-1234-5678，+86 138 1234 5678。', '[[SEC:0001]] 或 [[SEC:0002]]，+86 [[SEC:0001]]。'],
  ['6222 0212 3456 7890 123', '[[SEC:0001]]'],
  ['110105 19491231 002X，1101 0519 4912 3100 2X', '[[SEC:0001]]，[[SEC:0002]]'],
  ['1381 2345 678，138 - 1234 - 5678', '[[SEC:0001]]，[[SEC:0002]]'],
  ['15 20 30 40 50 1，2027-01-02 10:00，13 14 15 16 17 18 19 20 21', null],
  ['共 15234567890.00 元，0.15234567890，a15234567890，15234567890b 和 3e15234567890f', null],
  ['发到 15234567890.', '发到 [[SEC:0001]].'],
  ['"a\\n15234567890"', '"a\\n[[SEC:0001]]"'],
])('numbers are told from others by what touches them: %s', async (text, sent) =>
  expect(await mask(open(), text)).toBe(sent ?? text),
);

test('what the user lets pass is sent as it is, in whatever groups its digits stand; a registered secret is not', async () => {
  const guard = open();
  guard.saveUserRule(rule('own', { keywords: [PHONE], decision: 'allow_plaintext' }));
  guard.saveUserRule(rule('office', { capability: 'regex', pattern: '139\\d{8}', decision: 'allow_plaintext' }));
  const text = `${PHONE}，138 0013 8000，13900000000，13700000000`;
  expect(await mask(guard, text)).toBe(text.replace('13700000000', '[[SEC:0001]]'));
  guard.saveEntry(null, '暗号', `${PHONE} `);
  expect(await mask(guard, text)).toBe('[[SEC:0001]]，[[SEC:0002]]，13900000000，[[SEC:0003]]');
});

test.each([
  ['合同号：[A-Z]{2}\\d{4}', '合同号：AB1234，合同号:AB1235', '[[SEC:0001]]，[[SEC:0002]]'],
  ['（内部）.{2}', '（内部）资料，内部资料', '[[SEC:0001]]，内部资料'],
  ['/^客户\\p{Script=Han}+/u', '名单\n客户李雷\n老客户韩梅梅', '名单\n[[SEC:0001]]\n老客户韩梅梅'],
  ['[：；]密\\-码', ':密-码', '[[SEC:0001]]'],
])('the own pattern %s finds what a person means', async (pattern, text, sent) => {
  const guard = open();
  expect(guard.saveUserRule(rule('own', { capability: 'regex', pattern }))).toEqual({ ok: true });
  expect(await mask(guard, text)).toBe(sent);
});

test.each([
  ['JSON', JSON.stringify('pw: Zh@ng\\"三 1/2')],
  ['JSON within JSON', JSON.stringify(JSON.stringify('Zh@ng\\"三 1/2'))],
  ['JSON of plain signs', '{"pw": "Zh@ng\\\\\\"\\u4E09 1\\/2"}'],
  ['an address', `db://me:${encodeURIComponent('Zh@ng\\"三 1/2')}@host`],
  ['XML', '<password>Zh@ng\\&quot;&#19977; 1/2</password>'],
  ['a command', 'mysql -pZh\\@ng\\\\\\"三\\ 1/2'],
])('a secret is found however it is escaped: %s', async (_where, text) => {
  const guard = open();
  guard.saveEntry(null, '密码', 'Zh@ng\\"三 1/2');
  const map = newSessionMap();
  const sent = (await guard.maskOut(text, map)).text;
  expect(sent.split('[[SEC:0001]]')).toHaveLength(2);
  expect(sent.replace('[[SEC:0001]]', '')).not.toMatch(/zh|ng|三|4e09|2/i);
  expect(unmask(sent, map, 'file-write')).toBe(text);
});

test('nothing is left of a secret that another hit covers in part, nor of one in what may pass', async () => {
  const guard = open();
  guard.saveUserRule(rule('street', { keywords: ['我家在宏图路'] }));
  guard.saveUserRule(rule('server', { capability: 'regex', pattern: '服务器.*', decision: 'ask' }));
  guard.saveEntry(null, '住址', '宏图路88号502');
  guard.saveEntry(null, '密码', 'hunter2');
  expect(await mask(guard, '我家在宏图路88号502。')).toBe('[[SEC:0001]][[SEC:0002]]。');
  const allowed = await guard.maskOut('服务器密码是 hunter2，别忘了', undefined, { allowRuleIds: ['server'] });
  expect(allowed).toMatchObject({ text: '服务器密码是 [[SEC:0001]]，别忘了', hitCount: 2 });
});

test('an entry that cannot be decrypted any more says so', () => {
  open().saveEntry('old', '旧', 'hunter2');
  const decrypt = (): string => {
    throw new Error('other computer');
  };
  expect(open({ cipher: { ...cipher, decrypt } }).listEntries()).toEqual([{ id: 'old', name: '旧', isIdle: true }]);
});

test('of hits that overlap the earliest and longest counts; decisions differ by rule', async () => {
  const guard = open();
  guard.saveUserRule(rule('a', { capability: 'regex', pattern: 'secret \\w+', decision: 'deny' }));
  guard.saveUserRule(rule('b', { keywords: ['secret', 'plan'], decision: 'ask' }));
  guard.saveUserRule(rule('c', { keywords: ['open'], decision: 'allow_plaintext' }));
  const text = 'the secret plan, a plan, open';
  const result = await guard.maskOut(text);
  expect(result).toMatchObject({ hitCount: 2, deniedCount: 1, byRule: { a: 1, b: 1 } });
  expect(result.text).toBe('the [该内容命中安全规则，已拒绝传输给模型], a [[SEC:0001]], open');
  expect((await guard.maskOut('a plan', undefined, { allowRuleIds: ['b'] })).text).toBe('a plan');
  const asked: string[] = [];
  const mayPass = async ({ id }: SensitiveRule): Promise<boolean> => asked.push(id) > 0;
  expect((await guard.maskOut('plan, plan', undefined, { mayPass })).text).toBe('plan, plan');
  expect([asked, audited.at(-1)]).toMatchObject([
    ['b'],
    { eventType: 'sensitive.masked', detail: { hitCount: 2, rules: [] } },
  ]);
});

test('a result is masked with its keys and numbers, in one entry; tokens come back only where they may', async () => {
  const map = newSessionMap(6);
  const masked = await open().maskForModel({ [PHONE]: [Number(PHONE), 5, null, `x ${KEY}`] }, map);
  expect(masked).toEqual({ '[[SEC:0007]]': ['[[SEC:0007]]', 5, null, 'x [[SEC:0008]]'] });
  expect(audited).toHaveLength(1);
  const reply = '打 ［［SEC：0007]] 和 [[ SEC: 0008 ]]，[[SEC:0009]] [SEC:0007]';
  expect(unmask(reply, map, 'assistant-text')).toBe(`打 ${PHONE} 和 ${KEY}，[[SEC:0009]] [SEC:0007]`);
  expect(unmask(reply, map, 'command')).toBe(reply);
  expect([tokensIn(reply), lastTokenNumber(reply)]).toEqual([['[[SEC:0007]]', '[[SEC:0008]]', '[[SEC:0009]]'], 9]);
  expect(hideTokens('a [[SEC:0001]]')).toBe('a （已隐去）');
});

test('what cannot be searched is not sent, and nothing is written over', async () => {
  const guard = open({ findPatterns: () => Promise.reject(new Error('处理超时')) });
  expect(await guard.maskForModel('hello', newSessionMap())).toBe('hello');
  guard.saveUserRule(rule('slow', { capability: 'regex', pattern: 'a.*b' }));
  expect(await guard.maskForModel('hello', newSessionMap())).toBe(FAILED_PLACEHOLDER);

  mkdirSync(join(userData, 'security', 'vault.bin'));
  const blind = open();
  expect(await blind.maskForModel('hello', newSessionMap())).toBe(FAILED_PLACEHOLDER);
  expect(() => blind.setEnabled(false)).toThrow('EISDIR');
});

test('a change that the disk refuses is told, and changes nothing', async () => {
  const guard = open();
  guard.saveEntry('old', '旧', 'hunter2');
  for (const name of ['sensitive-rules.json', 'vault.bin']) {
    rmSync(join(userData, 'security', name), { force: true });
    mkdirSync(join(userData, 'security', name));
  }
  const changes = [
    () => guard.saveUserRule(rule('home', { keywords: ['elm'] })),
    () => guard.saveEntry(null, '新', 'swordfish'),
    () => guard.deleteEntry('old'),
  ];
  for (const change of changes) expect(change).toThrow();
  expect(await mask(guard, 'elm swordfish hunter2')).toBe('elm swordfish [[SEC:0001]]');
  expect(() => guard.setEnabled(false)).toThrow();
  expect([guard.enabled, guard.listEntries()]).toEqual([true, [{ id: 'old', name: '旧' }]]);
});

test('damaged files are set aside and told; rules that are none are dropped', async () => {
  mkdirSync(join(userData, 'security'));
  const write = (name: string, text: string): void => writeFileSync(join(userData, 'security', name), text);
  write('vault.bin', '{"entries":[');
  const rules = [
    5,
    rule('sr-builtin-phone', {}),
    rule('bad', { capability: 'regex', pattern: '(a+)+' }),
    rule('ok', { keywords: ['x'] }),
  ];
  write('sensitive-rules.json', JSON.stringify({ enabled: false, rules }));
  const damaged: string[] = [];
  const guard = open({ onDamaged: (aside) => damaged.push(aside) });
  expect(guard.listRules().slice(5)).toEqual([rules[3]]);
  expect([guard.enabled, await mask(guard, `x ${PHONE}`)]).toEqual([false, `x ${PHONE}`]);
  expect(damaged).toEqual([expect.stringContaining('vault.bin.corrupt-')]);
  expect(readdirSync(join(userData, 'security'))).toHaveLength(2);
  expect(audited).toMatchObject([{ eventType: 'sensitive.rule-rejected', detail: { ruleId: 'bad' } }]);
});

test.each([
  [rule('sr-builtin-x', {}), 'builtin 规则只读'],
  [rule('a', { capability: 'regex', pattern: '(a+)+' }), '正则非法或过于危险（嵌套无限量词）'],
  [rule('a', { capability: 'regex', pattern: 'a'.repeat(513) }), '正则非法或过于危险（嵌套无限量词）'],
  [rule('a', { keywords: [] }), 'keyword 规则需要 keywords 数组'],
  [rule('a', { keywords: ['a'], decision: 'constructor' as 'mask' }), '非法 decision'],
])('%j is refused', (given, error) => expect(open().saveUserRule(given)).toEqual({ ok: false, error }));

test('a vault entry of another machine is skipped, and can still be deleted', async () => {
  const guard = open();
  const { id } = guard.saveEntry('old', '旧', 'hunter2') as { id: string };
  const elsewhere = open({
    cipher: {
      ...cipher,
      decrypt: () => {
        throw new Error('other machine');
      },
    },
  });
  expect(await mask(elsewhere, 'hunter2')).toBe('hunter2');
  expect(audited.at(-1)).toMatchObject({
    eventType: 'sensitive.error',
    detail: { where: 'vault-decrypt', entryId: id },
  });
  expect([elsewhere.deleteEntry(id), elsewhere.deleteEntry(id)]).toEqual([
    { ok: true },
    { ok: false, error: '条目不存在' },
  ]);
  expect(() => open({ cipher: undefined }).saveEntry(null, 'a', 'b')).toThrow('cipher');
});
