// @vitest-environment jsdom
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeEach, expect, test, vi } from 'vitest';
import type { SecurityRule } from '../../../shell/bridge/shared/types';

/** The main process: an answer for each channel, or a function that works it out. */
const answers: Record<string, unknown> = {};
/**
 * Being async, it turns the throw into a rejection, which is what the page gets for a channel
 * without an answer. A function is called at the moment of the request, so a test can change the
 * page or count revisions while the page waits.
 */
const invoke = vi.fn(async (channel: string, wanted?: unknown) => {
  const answer = answers[channel];
  if (answer === undefined) throw new Error(`No handler for: ${channel}`);
  return typeof answer === 'function' ? answer(wanted) : answer;
});
// The factory runs when the mocked module is first imported. `vi.mock` is hoisted above `invoke`,
// so the page's modules may be imported only later, inside `beforeEach` and the tests; a static
// import at the top would reach `invoke` before it exists.
vi.mock('../../../shell/bridge/page/bridge', () => ({ bridge: { ipc: { invoke, on: () => {} } } }));
const showConfirm = vi.fn(async (_question: string) => true);
const showAlert = vi.fn(async (_text: string) => {});
const askToDiscard = vi.fn(async () => true);
vi.mock('../../../shell/ui/page/dialogs', () => ({ showConfirm, showAlert, askToDiscard }));
// jsdom has no scrollIntoView, and the button that shows the ledger calls it.
Element.prototype.scrollIntoView = () => {};

const byId = <E extends HTMLElement = HTMLInputElement>(id: string): E => document.getElementById(id) as E;
const shows = (id: string, text: string): Promise<void> => expect.poll(() => byId(id).textContent).toContain(text);
const sent = (channel: string): unknown[] =>
  invoke.mock.calls.filter(([name]) => name === channel).map(([, wanted]) => wanted);
/**
 * Waits until the channel has been called at least once, then gives the newest payload. If there
 * was a call before, it returns that one without waiting for another.
 */
const lastSent = async (channel: string): Promise<unknown> => {
  await expect.poll(() => sent(channel)).not.toEqual([]);
  return sent(channel).at(-1);
};
/**
 * Takes the first button whose whole trimmed text matches. Pass a place when several parts have a
 * button of the same name, as the rule categories do.
 */
const press = (text: string, place: ParentNode = document): void =>
  [...place.querySelectorAll('button')].find((button) => button.textContent.trim() === text)!.click();
/**
 * Setting `value` from code fires no event, so the one that the page listens to is sent by hand.
 */
const type = (input: HTMLInputElement, text: string): void => {
  input.value = text;
  input.dispatchEvent(new Event('input'));
};

const rule = (matcher: string): SecurityRule => ({
  id: matcher,
  matcher,
  action: 'deny',
  enabled: true,
  source: 'preset',
});
const section = (...rules: SecurityRule[]) => ({ customized: false, presetVersionApplied: 1, rules });
const rules = { file: section(rule('~/x/**')), command: section(rule('reboot*')), network: section() };

beforeEach(async () => {
  // Each test needs fresh modules, because `isStarted`, `isAdvancedLoaded`, `control` and
  // `lastSecurityLevel` live in them. With `isStarted` still true from the test before, nothing
  // would be bound to the new markup.
  vi.resetModules();
  vi.clearAllMocks();
  // The object is emptied rather than replaced, as `invoke` holds on to this very one. It takes
  // away answers that a single test has added.
  for (const channel of Object.keys(answers)) delete answers[channel];
  Object.assign(answers, {
    'store-save': { ok: true },
    'security:get-audit-stats': {
      totalEntries: 3,
      segmentCount: 1,
      closedSegmentCount: 0,
      totalBytes: 1536,
      lastTimestamp: null,
    },
    'security:search-audit': { entries: [], nextCursor: null },
    'security:get-rules': { rules, revision: 7, securityLevel: 'balanced' },
    'security:get-tool-control': { disabledBuiltin: ['bash'], disabledMcp: { git: ['push'] } },
    'security:list-builtin-tools': [
      { name: 'bash', category: 'exec', risk: 'medium', required: false },
      { name: 'grep', category: 'read', risk: 'low', required: false },
      { name: 'todo_write', category: 'memory', risk: 'low', required: true },
    ],
    'security:sensitive-get-state': { enabled: true, rules: [], entries: [] },
  });
  // The page's real markup is used, so an id that is missing there fails here. It must be in the
  // document before the first refresh, which binds to its elements.
  const markup = readFileSync(join(import.meta.dirname, 'page.html'), 'utf8');
  document.body.replaceChildren(
    new DOMParser().parseFromString(markup, 'text/html').querySelector('template')!.content,
  );
  const { refreshSecurityAudit } = await import('./security-page');
  refreshSecurityAudit();
  // Waits for the first load to arrive. With `lastTimestamp` null the summary ends after the count
  // of 3.
  await shows('security-audit-summary', '累计 3 条安全事件');
});

/**
 * Opening starts several loads at once. A heading of the rules and the name of a tool show that
 * both lists are there before a test touches them.
 */
const openAdvanced = async (): Promise<void> => {
  byId('security-advanced-toggle').click();
  await shows('security-rules', '网络规则');
  await shows('security-tools', 'grep');
};

test('a level that would replace own rules asks first', async () => {
  answers['security:get-rules'] = { rules, revision: 7, securityLevel: 'custom' };
  answers['security:set-security-level'] = { ok: true, revision: 8 };
  // Used here to make the simple card load again: the change is stored, then the level is read
  // anew, and `lastSecurityLevel` goes from 'balanced' to 'custom'.
  byId('security-review').click();
  await expect.poll(() => byId('security-custom').hidden).toBe(false);
  const strict = document.querySelector<HTMLInputElement>('[value="strict"]')!;
  expect(document.querySelector('[name="security-level"]:checked')).toBeNull();
  // Only the first question is refused. The card then reloads, no choice matches 'custom', and
  // 'strict' is unchecked again; the second click gets the default answer, true, and is sent.
  showConfirm.mockResolvedValueOnce(false);
  strict.click();
  await expect.poll(() => strict.checked).toBe(false);
  expect(sent('security:set-security-level')).toEqual([]);
  strict.click();
  expect(await lastSent('security:set-security-level')).toBe('strict');
});

test('rules that were typed before a restart are asked about, and gone with the new level', async () => {
  const { Store } = await import('../../../shell/store/page/store');
  // Stands for what was typed in an earlier run: it is in the store, while no editor of this run
  // has been opened.
  const draft = { form: 'security-rules', id: 'file', typed: { rows: [] }, seen: {}, savedAt: Date.now() };
  void Store.save('formDrafts', [draft]);
  answers['security:set-security-level'] = { ok: true, revision: 8 };
  // The loaded level is 'balanced', so the question about replacing custom rules doesn't come up
  // and the one about typed rules is the only one asked.
  document.querySelector<HTMLInputElement>('[value="strict"]')!.click();
  expect(await lastSent('security:set-security-level')).toBe('strict');
  expect(askToDiscard).toHaveBeenCalledOnce();
  expect(Store.load('formDrafts')).toEqual([]);
});

test('a category is saved against what was loaded; unsaved changes of the others stay', async () => {
  await openAdvanced();
  const fields = () => [...document.querySelectorAll<HTMLInputElement>('[aria-label="匹配器"]')];
  type(fields()[0]!, '~/y/**');
  const command = document.querySelector('[data-rules="command"]')!;
  // Fields are counted over all categories: 0 is the file rule, 1 is 'reboot*', and the two new
  // rows are 2 and 3. Row 3 stays empty and is expected to be left out of the save, while row 2 is
  // sent trimmed, as 'npm*'.
  press('＋ 添加规则', command);
  press('＋ 添加规则', command);
  type(fields()[2]!, ' npm* ');
  // A refused save has to leave the rows in place, since the same button is pressed again below
  // without typing anything anew.
  answers['security:save-rules'] = { ok: false, error: '同 matcher 的规则重复：npm*' };
  press('保存命令规则');
  await expect.poll(() => showAlert).toHaveBeenCalledWith('保存失败：同 matcher 的规则重复：npm*');
  answers['security:save-rules'] = { ok: true, revision: 8 };
  answers['security:get-rules'] = {
    rules: { ...rules, command: section(rule('npm*')) },
    revision: 8,
    securityLevel: 'custom',
  };
  press('保存命令规则');
  await expect.poll(() => fields().map(({ value }) => value)).toEqual(['~/y/**', 'npm*']);
  expect(sent('security:save-rules').at(-1)).toMatchObject({
    category: 'command',
    expectedRevision: 7,
    rules: [{ matcher: 'reboot*' }, { matcher: 'npm*', action: 'ask', source: 'user' }],
  });

  answers['security:save-rules'] = { ok: false, error: '请刷新后重试', conflict: true };
  press('保存文件规则');
  await expect.poll(() => fields()[0]!.value).toBe('~/x/**');
  expect(fields()[1]!.value).toBe('~/y/**');
});

const actions = (): HTMLSelectElement[] => [...document.querySelectorAll<HTMLSelectElement>('[aria-label="动作"]')];
const pick = (select: HTMLSelectElement, value: string): void => {
  select.value = value;
  select.dispatchEvent(new Event('change'));
};

test('two categories saved one behind the other are both saved', async () => {
  await openAdvanced();
  // Plays a main process that accepts a save only against its current revision. The first save
  // takes 7 and gives 8, so the second must send 8 to reach 9; if both sent 7, the second would be
  // a conflict and the count would stop at 8.
  let revision = 7;
  answers['security:save-rules'] = ({ expectedRevision }: { expectedRevision: number }) =>
    expectedRevision === revision ? { ok: true, revision: ++revision } : { error: '', conflict: true };
  for (const select of actions()) pick(select, 'ask');
  press('保存文件规则');
  press('保存命令规则');
  await expect.poll(() => revision).toBe(9);
  expect(showAlert).not.toHaveBeenCalled();
});

test('what was picked for a rule stays when the rules were changed elsewhere', async () => {
  await openAdvanced();
  pick(actions()[0]!, 'ask');
  answers['security:save-rules'] = { error: '请刷新后重试', conflict: true };
  const file = section(rule('~/new/**'), rule('~/x/**'));
  answers['security:get-rules'] = { rules: { ...rules, file }, revision: 8, securityLevel: 'custom' };
  press('保存文件规则');
  await expect.poll(() => actions().map(({ value }) => value)).toEqual(['deny', 'ask', 'deny']);
});

test('a new rule has the focus, and each says what it covers, or why it covers nothing', async () => {
  answers['security:describe-rules'] = { rules: [{ text: '管到：/home/u/x 和里面的全部内容', isFault: false }] };
  await openAdvanced();
  await shows('security-rules', '管到：/home/u/x 和里面的全部内容');
  const file = document.querySelector('[data-rules="file"]')!;
  press('＋ 添加规则', file);
  const field = [...file.querySelectorAll<HTMLInputElement>('[aria-label="匹配器"]')].at(-1)!;
  expect(document.activeElement).toBe(field);
  answers['security:describe-rules'] = { rules: [null, { text: '「../a」说不清是哪里', isFault: true }] };
  type(field, '../a');
  await shows('security-rules', '「../a」说不清是哪里');
});

test('what is typed while a category is being saved stays', async () => {
  await openAdvanced();
  const field = () => document.querySelector<HTMLInputElement>('[aria-label="匹配器"]')!;
  type(field(), '~/y/**');
  answers['security:save-rules'] = () => {
    type(field(), '~/y/z/**');
    return { ok: true, revision: 8 };
  };
  const before = sent('security:get-rules').length;
  press('保存文件规则');
  // The simple card asks, too.
  await expect.poll(() => sent('security:get-rules').length).toBe(before + 2);
  await shows('security-rules', '保存文件规则');
  expect(field().value).toBe('~/y/z/**');
});

test('tools of servers stay hidden when the built-in ones are saved; what could not be loaded is not saved', async () => {
  await openAdvanced();
  answers['security:save-tool-control'] = { ok: true };
  // 'grep' starts out enabled, so this click disables it. The result lists it after 'bash', in the
  // order of the boxes, and `disabledMcp` goes back as it was loaded although the card doesn't
  // show it.
  document.querySelector<HTMLInputElement>('[value="grep"]')!.click();
  byId('security-tools-save').click();
  expect(await lastSent('security:save-tool-control')).toEqual({
    disabledBuiltin: ['bash', 'grep'],
    disabledMcp: { git: ['push'] },
  });

  answers['security:get-tool-control'] = { error: 'security-center-not-ready' };
  // Without a reset in between, this import gives the same module that the page uses, with the
  // same `control`.
  const { loadTools } = await import('./tool-control');
  await loadTools();
  expect(byId<HTMLButtonElement>('security-tools-save').disabled).toBe(true);
});

test('a secret leaves the page once and is gone from it; keywords are split at every comma', async () => {
  await openAdvanced();
  answers['security:sensitive-save-entry'] = { ok: true, id: 've-1' };
  answers['security:sensitive-save-rule'] = { ok: true };
  // Both fields are empty, so the alert comes before any request and can be expected without
  // waiting.
  press('登记');
  expect(showAlert).toHaveBeenCalledWith('名称与明文必填');
  byId('security-entry-name').value = '服务器';
  byId('security-entry-plaintext').value = ' hunter2';
  // A press on a busy button does nothing, so the form has to be free again before the next one.
  await expect.poll(() => byId('security-entry-add').classList.contains('busy')).toBe(false);
  // Two presses in a row must register one entry. The leading space of the secret is expected to
  // arrive untouched.
  press('登记');
  press('登记');
  await lastSent('security:sensitive-save-entry');
  expect(sent('security:sensitive-save-entry')).toEqual([{ name: '服务器', plaintext: ' hunter2' }]);
  await expect.poll(() => byId('security-entry-plaintext').value).toBe('');
  byId('security-rule-name').value = '住址';
  // Has a full-width comma, an ordinary one and a doubled one at the end. Two keywords come out,
  // trimmed, and no empty ones.
  byId('security-rule-value').value = '梧桐路， 三单元,,';
  press('添加规则', byId('security-sensitive-card'));
  expect(await lastSent('security:sensitive-save-rule')).toMatchObject({
    capability: 'keyword',
    keywords: ['梧桐路', '三单元'],
  });
});

test('the ledger is searched page by page, one search at a time, and its check tells what it found', async () => {
  // The entry's line is put together from these: command, then `op@level`, reason and error. The
  // '<b>' has to show as text and not become an element.
  const detail = { command: 'rm -rf <b>', op: 'write', level: 'full', reason: 'a', error: 'b', ruleId: 'r1' };
  const entry = { timestamp: 0, category: 'command', eventType: 'command.rule-denied', decision: 'denied', detail };
  answers['security:search-audit'] = { entries: [entry], nextCursor: 'audit-2026-01-01.jsonl:5' };
  await openAdvanced();
  await expect
    .poll(() => document.querySelector('.security-entry p')?.textContent)
    .toBe('rm -rf <b> · write@full · a · b');
  // Opening the advanced part has already searched once. This forgets the calls but keeps the
  // function that answers them.
  invoke.mockClear();
  byId('security-audit-keyword').value = ' rm ';
  // The second press comes while the first search is running and must not send another. The
  // keyword goes out without its spaces.
  press('检索');
  press('检索');
  await shows('security-audit-list', '拒绝');
  expect(sent('security:search-audit')).toEqual([{ limit: 100, keyword: 'rm' }]);
  answers['security:search-audit'] = { entries: [entry], nextCursor: null };
  // What is typed for the next search has no part in this one.
  byId('security-audit-keyword').value = 'curl';
  // The next page goes on with the cursor and the keyword of the search it belongs to, so 'rm' is
  // sent and not 'curl'. A null cursor in the answer means that no page follows, and the button is
  // hidden.
  press('加载更多');
  await expect.poll(() => document.querySelectorAll('.security-entry')).toHaveLength(2);
  expect([sent('security:search-audit')[1], byId('security-audit-more').hidden]).toEqual([
    { limit: 100, keyword: 'rm', cursor: 'audit-2026-01-01.jsonl:5' },
    true,
  ]);

  // The message names the reason and the segment and counts what was quarantined: two names give
  // 2.
  const brokenAt = { reason: 'file-hash-mismatch', segment: 'audit-2026-01-01.jsonl' };
  answers['security:verify-audit'] = { ok: false, checked: 1, brokenAt, quarantined: ['a', 'b'] };
  press('校验链');
  await shows(
    'security-audit-result',
    '检测到篡改：file-hash-mismatch @ audit-2026-01-01.jsonl，已从有效前缀重开链（已隔离 2 个段文件',
  );
  answers['security:verify-audit'] = { error: '' };
  press('校验链');
  await shows('security-audit-result', '校验失败：未知错误');

  // Cancelling is an answer like others, not a failure. Of two presses in a row, one reaches the
  // main process.
  answers['security:export-audit'] = { canceled: true };
  press('导出');
  press('导出');
  expect(sent('security:export-audit')).toHaveLength(1);
});
