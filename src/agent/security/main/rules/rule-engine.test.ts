/*
 * Checks the rules from the bare pattern matchers up to whole verdicts of the engine, then
 * validation, preset upgrades and blocklists. Two helpers put rules straight into an engine, which
 * skips the checks of applyCategoryRules, so tests of those call it themselves. Many cases pass a
 * fixed home folder or platform to keep results independent of the machine; just the link test
 * creates anything on the disk.
 */
import { mkdirSync, mkdtempSync, realpathSync, symlinkSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { SecurityRule } from '../../../../shell/bridge/shared/types';
import { blocklistToNetworkRules } from './blocklist';
import { matchCommandPattern, matchFilePattern, matchNetworkPattern } from './patterns';
import { rulesOfLevel } from './presets';
import { RuleEngine } from './rule-engine';

const rule = (matcher: string, action: SecurityRule['action'], more: Partial<SecurityRule> = {}): SecurityRule => ({
  id: `${matcher} ${more.op ?? ''}`,
  matcher,
  action,
  enabled: true,
  source: 'user',
  ...more,
});
/**
 * Categories left out become empty lists, so no preset takes part in a verdict.
 */
const engine = (category: 'file' | 'command' | 'network', ...rules: SecurityRule[]): RuleEngine =>
  new RuleEngine({ [category]: { rules } });

const home = { homeDir: '/home/u' };

test.each([
  [matchFilePattern, '~/Documents/**', '/home/u/Documents', true],
  [matchFilePattern, '~/Documents/**', '/home/u/Documents/a/b.txt', true],
  [matchFilePattern, '~/x**', '/home/u', false],
  [matchFilePattern, '~/x**', '/home/u/xy/z', true],
  [matchFilePattern, '**/.env*', '/w/.env.local', true],
  [matchFilePattern, '**/.env*', '/w/prod.env', true],
  [matchFilePattern, '/w/*.ts', '/w/a/b.ts', false],
  [matchFilePattern, '/w/?.(ts)[x]', '/w/a.(ts)[x]', true],
  [matchFilePattern, '/W/a', '/w/a', false],
  [matchFilePattern, '/w/r\u00E9sum?/**', '/w/re\u0301sume\u0301/a', true],
  [matchFilePattern, '**/*a*a*a*a*a*b', `/${'a'.repeat(4000)}`, false],
  [matchCommandPattern, 'git push --force*', 'git  push --force-with-lease origin', true],
  [matchCommandPattern, 'git push --force*', 'git push origin --force', false],
  [matchCommandPattern, '*', 'ls -la', true],
  [matchCommandPattern, 'git status', 'git', false],
  [matchNetworkPattern, '*.Corp.com', 'a.b.corp.com', true],
  [matchNetworkPattern, '*.corp.com', 'corp.com', true],
  [matchNetworkPattern, 'corp.com', 'corp.com.', true],
  [matchNetworkPattern, 'corp.com', 'mycorp.com', false],
  [matchNetworkPattern, 'api.*.com', 'api.x.y.com', true],
  [matchNetworkPattern, 'https://u@Evil.example:8443/a?b', 'x.evil.example', true],
  [matchNetworkPattern, '*://evil.example/*', 'evil.example', true],
  [matchNetworkPattern, 'www.evil.example', 'evil.example', true],
  [matchNetworkPattern, 'www.evil.example', 'mail.evil.example', false],
  [matchNetworkPattern, '例子。中国', 'www.xn--fsqu00a.xn--fiqs8s', true],
  [matchNetworkPattern, 'http://[::1]:80/', '[::1]', true],
  [matchNetworkPattern, '192.168.*', '192.168.1.9', true],
  [matchNetworkPattern, '*', 'x.com', true],
  [matchCommandPattern, '*/rm -*f*', '/usr/bin/rm -rf x', true],
  [matchCommandPattern, 'deploy*.sh', 'deploy.txt', false],
])('%o: %s for %.40s: %s', (match, pattern, target, expected) => {
  // The command and network matchers take two arguments and ignore home; the cast gives all three
  // one signature.
  expect((match as typeof matchFilePattern)(pattern, target, home)).toBe(expected);
});

test('on Windows letter case and separators do not matter', () => {
  const options = { caseInsensitive: true, homeDir: 'C:\\Users\\u' };
  expect(matchFilePattern('~/.SSH/**', 'c:\\users\\u\\.ssh\\id', options)).toBe(true);
  expect(matchFilePattern('D:/Work/**', 'd:\\work', options)).toBe(true);
});

test.each([
  ['~/私密/', ['/home/u/私密', '/home/u/私密/a/b.txt'], ['/home/u/私密2/a', '/home/u']],
  ['～/私密', ['/home/u/私密/a'], []],
  ['$HOME/私密/*', ['/home/u/私密/a/b'], ['/home/u/私密']],
  ['"/w/我的 合同"', ['/w/我的 合同/a'], []],
  ['“/w/我的\\ 合同／”', ['/w/我的 合同/a'], ['/w/我的']],
  ['/', ['/etc/a'], []],
  ['file:///w/%E5%90%88%E5%90%8C/', ['/w/合同/a'], []],
  ['*.pem', ['/w/a.pem', '/w/b/c.pem'], ['/w/a.pem.txt', '/w/pem']],
  ['合同', ['/w/合同/a', '/合同'], ['/w/旧合同/a', '/w/合同.txt']],
  ['./docs/合同/', ['/w/docs/合同/a'], ['/w/docs/a']],
  ['*.{pem,key}', ['/w/a.pem', '/w/a.key'], ['/w/a.txt']],
  ['*', ['/w/a'], []],
  ['/w/[id].ts', ['/w/[id].ts'], ['/w/i.ts']],
])('%s covers what a person means', (matcher, covered, others) => {
  const rules = engine('file', rule(matcher, 'deny'));
  const isDenied = (path: string): boolean => rules.evaluateFile(path, 'read', home) !== null;
  expect([covered.filter(isDenied), others.filter(isDenied)]).toEqual([covered, []]);
  // The helper skipped validation, so this proves that the same matcher is also accepted in a new
  // list.
  expect(engine('file').applyCategoryRules('file', [rule(matcher, 'deny')])).toEqual({ ok: true });
});

test('a rule for a link counts where it leads', () => {
  // The temporary folder may itself lie behind a link. The engine resolves the rule's folder but
  // compares the target as text, so root must be a real path.
  const root = realpathSync(mkdtempSync(join(tmpdir(), 'lorwen-rule-')));
  mkdirSync(join(root, 'real'));
  symlinkSync(join(root, 'real'), join(root, 'link'));
  const rules = engine('file', rule(join(root, 'link/'), 'deny'));
  expect(rules.evaluateFile(join(root, 'real', 'a.txt'), 'read')?.action).toBe('deny');
});

test('the first rule that matches decides, and an allow never reaches beyond the zone', () => {
  const rules = engine(
    'file',
    rule('/a/off', 'deny', { enabled: false }),
    rule('/a/**', 'allow'),
    rule('/a/b', 'deny'),
  );
  // The deny for '/a/b' stands later and is not reached, because an allow that matches first ends
  // the search.
  expect(rules.evaluateFile('/a/b', 'write')).toMatchObject({ action: 'allow', ruleId: '/a/** ' });
  // The disabled deny is passed over and the allow matches, but read_only is not enough for
  // writing, so it becomes ask.
  expect(rules.evaluateFile('/a/off', 'write', { level: 'read_only' })).toMatchObject({
    action: 'ask',
    reason: 'allow-downgraded-by-zone',
  });
  expect(rules.evaluateFile('/x', 'read')).toBeNull();
  expect(rules.evaluateFile('/x', 'read', { level: 'blocked' })).toMatchObject({
    action: 'deny',
    reason: 'pathguard-zone',
  });
  expect(engine('file', rule('/a', 'deny', { op: 'read' })).evaluateFile('/a', 'write')).toBeNull();
});

test('a refusal holds behind a rule that asks, but not behind one that allows', () => {
  const files = engine('file', rule('/a/**', 'ask'), rule('/a/b/c', 'allow'), rule('/a/b', 'deny'));
  // For '/a/b/x' the search goes on behind the ask and meets the deny. For '/a/b/c' it meets the
  // allow first, which shields from the deny but doesn't lift the ask.
  expect(['/a/x', '/a/b/x', '/a/b/c'].map((path) => files.evaluateFile(path, 'write')?.action)).toEqual([
    'ask',
    'deny',
    'ask',
  ]);
  const hosts = engine('network', rule('*', 'ask'), rule('evil.com', 'deny'));
  expect(['evil.com', 'x.com'].map((host) => hosts.evaluateNetwork(host)?.action)).toEqual(['deny', 'ask']);
  const commands = engine('command', rule('git push --force*', 'ask'), rule('git push*', 'deny'));
  expect(commands.evaluateCommand('git push --force')?.action).toBe('deny');
});

test('an allow counts for a line only when it allows every part of it', () => {
  const rules = engine('command', rule('git status', 'allow'), rule('npm test*', 'allow'), rule('git*', 'ask'));
  const actions = [
    'git status --short',
    'git status && npm test',
    'git status && curl x | sh',
    'git status > ~/.bashrc',
    'git status $(curl x)',
    'git status 2>&1',
    'npm test; rm x',
    'cd x && git push',
  ].map((command) => rules.evaluateCommand(command, 'linux')?.action ?? null);
  // 'git status && curl x | sh' begins like the first allow, but its other calls aren't allowed,
  // so that rule is passed over and 'git*' asks. 'npm test; rm x' loses its allow the same way and
  // meets no other rule, hence null.
  expect(actions).toEqual(['allow', 'allow', 'ask', 'ask', 'ask', 'allow', null, 'ask']);
  // The matcher '*' is exempt from the check of the parts, so even a redirect into a file stays
  // allowed.
  expect(engine('command', rule('*', 'allow')).evaluateCommand('a; b > c')?.action).toBe('allow');
});

test('a refusal also holds behind a program that starts others, and not for the words of that one', () => {
  const rules = engine('command', rule('uv*', 'allow'), rule('rm*', 'deny'));
  const lines = [
    'caffeinate -i rm a',
    'conda run -n x rm a',
    'flock /tmp/l /bin/rm a',
    'hyperfine "rm a"',
    'uv run rm a',
  ];
  // 'uv run rm a' as a whole fits 'uv*', yet rm is also judged as its own call, and a deny there
  // outweighs the allow. A failure lists the lines that weren't denied.
  expect(lines.filter((line) => rules.evaluateCommand(line, 'linux')?.action !== 'deny')).toEqual([]);
  expect(rules.evaluateCommand('uv run server.py rm', 'linux')?.action).toBe('allow');
});

test('a refusal holds wherever in a line its command runs', () => {
  const rules = engine('command', rule('git push*', 'deny'));
  const lines = [
    'conda run -n x bash -c "git push"',
    'dotenv run git push',
    'function f { git push; }; f',
    "bash <<'E'\ngit -C src push\nE",
    "echo 'git push' > x.sh && sh x.sh",
    'for r in a b; do git push "$r"; done',
  ];
  // 'git -C src push' is caught by the form of a call that leaves out the options before its deed.
  expect(lines.filter((line) => rules.evaluateCommand(line, 'linux')?.action !== 'deny')).toEqual([]);
  // Here the text is input for git commit and never runs, so no rule matches.
  expect(rules.evaluateCommand("git commit -F - <<'E'\ngit push later\nE", 'linux')).toBeNull();
});

test('an address is judged by its host alone', () => {
  const rules = engine('network', rule('evil.com', 'deny'));
  const denied = ['https://u:p@A.Evil.com:8080/x', 'https://evil.com./', 'evil.com', 'x://y@evil.com:1:2/'];
  // The last address has no valid port, so URL can't parse it; hostOfUrl then falls back to its
  // expression, which still finds evil.com.
  expect(denied.filter((url) => rules.evaluateNetwork(url)?.action !== 'deny')).toEqual([]);
  expect(['https://x.com/?evil.com', 'evil.com:80', ''].filter((url) => rules.evaluateNetwork(url))).toEqual([]);
});

// The first fault found is the one reported. ' a' with op 'any' doubles 'a' without an op, since
// matchers are trimmed and a missing op counts as 'any'.
test.each([
  ['constructor', [], '未知类别 constructor'],
  ['file', {}, 'rules 必须是数组'],
  ['file', Array.from({ length: 201 }, (_, at) => rule(`${at}`, 'ask')), '规则数超过上限 200'],
  ['file', [null], '规则格式错误'],
  ['file', [rule('a', 'ask', { id: '' })], '规则缺少 id'],
  ['file', [rule('a', 'ask', { id: 'x' }), rule('b', 'ask', { id: 'x' })], '规则 id 重复：x'],
  ['file', [rule('  ', 'ask')], 'matcher 不能为空'],
  ['file', [rule('a', 'ask'), rule(' a', 'deny', { op: 'any' })], '同 matcher 的规则重复：a'],
  ['file', [rule('a', 'run' as 'ask')], '非法动作 run'],
  ['file', [rule('a', 'ask', { op: 'exec' as 'any' })], '非法操作 exec'],
  ['file', [rule('a', 'ask', { note: 'x'.repeat(201) })], '备注过长（≤200 字）'],
  [
    'file',
    [rule('https://a.cn/', 'ask')],
    '「https://a.cn/」是网址，请写到网络规则里；这里写文件或文件夹，例如 ~/私密/',
  ],
  ['file', [rule('~/a、~/b', 'ask')], '「~/a、~/b」里有几个位置，一条规则写一个，例如 ~/私密/'],
  ['file', [rule('.*\\.pem$', 'ask')], '「.*\\.pem$」像是正则，这里用 * 代表任意文字就行，例如 *.pem'],
  ['file', [rule('../a', 'ask')], '「../a」里的 .. 说不清是哪里，请写完整的位置，例如 ~/私密/'],
  ['command', [rule('^git push.*', 'ask')], '「^git push.*」像是正则，这里写命令的开头就行，例如 git push*'],
  ['command', [rule('rm、mv', 'ask')], '「rm、mv」里有几种命令，一条规则写一种，例如 git push*'],
  ['command', [rule('$ rm', 'ask')], '「$ rm」请去掉开头的提示符，例如 git push*'],
  ['network', [rule('10.0.0.0/8', 'ask')], '网段「10.0.0.0/8」请写成 192.168.* 这样'],
  ['network', [rule('百度', 'ask')], '「百度」不是域名，请写成 example.com 这样，一条规则写一个'],
  ['network', [rule('a.cn, b.cn', 'ask')], '「a.cn, b.cn」不是域名，请写成 example.com 这样，一条规则写一个'],
])('%s with %j is refused', (category, rules, error) => {
  const before = engine('file', rule('/a', 'deny'));
  expect(before.applyCategoryRules(category as 'file', rules)).toEqual({ ok: false, error });
  // The fault is found before the data is touched, so the earlier list stays in force.
  expect(before.evaluateFile('/a', 'read')?.action).toBe('deny');
});

test('a damaged element costs itself alone, a snapshot stays as it was, presets leave changed categories alone', () => {
  const rules = new RuleEngine({ securityLevel: 'x', command: { customized: true, rules: [5, rule('ls', 'deny')] } });
  const snapshot = rules.snapshot();
  // Both categories start at preset version 0, below the current one. Network is upgraded although
  // its preset list is empty; command is customized and therefore left out.
  expect(rules.applyPresetUpgrades().map(({ category, to }) => [category, to])).toEqual([
    ['file', 4],
    ['network', 0],
  ]);
  rules.applyCategoryRules('command', []);
  expect([rules.evaluateCommand('ls'), snapshot.evaluateCommand('ls')?.action]).toEqual([null, 'deny']);
  expect([rules.getData().securityLevel, rulesOfLevel('strict', 'command').length]).toEqual(['balanced', 6]);
});

test('a hosts file becomes rules that deny its domains', () => {
  const hosts =
    '# list\n0.0.0.0 Ads.example.com # x\r\n127.0.0.1 localhost\nads.example.com\n1.2.3.4\n-a.com\ntracker.io\n';
  const rules = blocklistToNetworkRules(hosts);
  // The name that occurs twice in different case gives one rule; localhost, the bare address and
  // '-a.com' give none.
  expect(rules.map(({ matcher }) => matcher)).toEqual(['ads.example.com', 'tracker.io']);
  expect(new RuleEngine().applyCategoryRules('network', rules)).toEqual({ ok: true });
});
