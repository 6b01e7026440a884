/*
 * Drives the skills window of the agent page. For all tests but the last, stub handlers answer the
 * page from the shared `skills` and `results` and record its requests in `edits` and `installs`.
 * These tests depend on their order: the second renames 周报 to 月报, the fourth deletes it, and the
 * fifth counts what is left. The last one starts an application of its own, where the real library
 * installs a real archive.
 */
import { execFileSync } from 'node:child_process';
import { mkdirSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { beforeAll, expect, test } from 'vitest';
import type { SkillInstallRequest, SkillInstallResult, SkillRecord } from '../../../src/shell/bridge/shared/types';
import { type App, startApp } from '../../harness/app';
import { DATA, RecordedAgent } from '../../harness/recorded-agent';

/**
 * Fills in the fields that the tests don't look at. The description is made from the name unless
 * one is given, as in 周报的说明.
 */
const skill = (name: string, source: SkillRecord['source'], tags: string[], description = `${name}的说明`) => ({
  name,
  source,
  tags,
  description,
  sourceLabel: source === 'external' ? '外部' : 'Lorwen',
  path: '',
  author: '',
  version: '',
  triggers: [],
});

let app: App;
let skills: SkillRecord[] = [
  skill('周报', 'lorwen-global', ['写作', '办公', '总结', '中文']),
  skill('制作技能', 'builtin', ['工具']),
  skill('pdf', 'external', ['工具']),
];
const edits: unknown[] = [];
const installs: SkillInstallRequest[] = [];
/**
 * Answers for the install handler, taken from the front, one per request. A test has to fill this
 * before it installs, since an empty list makes the handler return undefined in spite of the type.
 */
let results: SkillInstallResult[] = [];

beforeAll(async () => {
  app = await startApp({
    engine: new RecordedAgent().register,
    outside({ bridge }) {
      bridge.handle('agent-list-skills', () => skills);
      bridge.handle('agent-edit-skill', (edit) => {
        edits.push(edit);
        // Only the name is changed in the list; the tags of an edit are recorded in `edits` but
        // not applied. A new array is assigned, and the list handler reads the variable at each
        // call, so the next request sees it.
        skills = skills.map((known) => (known.name === edit.oldName ? { ...known, name: edit.newName } : known));
        return { success: true, newName: edit.newName };
      });
      bridge.handle('agent-delete-skill', (name) => {
        skills = skills.filter((known) => known.name !== name);
        return { success: true };
      });
      bridge.handle('agent-install-skill', (request) => {
        installs.push(request);
        return results.shift()!;
      });
    },
    data: DATA,
  });
  await app.go('agent');
  // The window is opened once here, and the tests that follow carry on in it.
  await app.page.click('#agent-toolbar-skills');
});

const cards = () => app.page.locator('.skill-card > strong').allTextContents();
const hidden = () => app.page.evaluate(() => window.Store!.load('agentHiddenSkills', []));

test('skills are found, by a search also those of other programs', async () => {
  const { page } = app;
  // The external skill stays out of the list and the count until a search asks for it.
  await expect.poll(cards).toEqual(['周报', '制作技能']);
  expect(await page.textContent('#agent-skills-count')).toBe('2');
  await page.fill('#skill-modal-search', 'PDF');
  // Found in spite of the capitals, and although its source is external.
  await expect.poll(cards).toEqual(['pdf']);
  await page.fill('#skill-modal-search', '没有');
  await page.getByText('没有匹配的技能').waitFor();
  await page.fill('#skill-modal-search', '');
  await page.getByRole('button', { name: '写作', exact: true }).click();
  await expect.poll(cards).toEqual(['周报']);
  // Takes the tag filter off again, because the next test needs both cards.
  await page.getByRole('button', { name: '全部', exact: true }).click();
});

test('a hidden skill can be found again, and stays hidden under its new name', async () => {
  const { page } = app;
  await page.click('.skill-card:has-text("周报")');
  await page.click('#skill-detail-modal >> text="编辑"');
  // The hidden list is changed while the editor is already open, so saving has to work on the
  // stored list as it is then. The new name must take the old one's place between x and y.
  await page.evaluate(() => window.Store!.save('agentHiddenSkills', ['x', '周报', 'y']));
  await page.fill('#skill-edit-name', '月报');
  // A full-width comma, an ASCII one and an empty last part must come out as exactly two tags.
  await page.fill('#skill-edit-tags', '写作，中文, ');
  await page.keyboard.press('Enter');
  await expect.poll(hidden).toEqual(['x', '月报', 'y']);
  expect(edits).toEqual([{ oldName: '周报', newName: '月报', tags: ['写作', '中文'] }]);
  await page.click('#skill-hidden > summary');
  await page.click('#skill-hidden >> text="恢复"');
  await expect.poll(cards).toEqual(['月报', '制作技能']);
});

test('a package that may do harm is asked about; a failed confirmation leads back to the source', async () => {
  const { page } = app;
  const review = (index: number, verdict: 'safe' | 'dangerous') => ({
    index,
    verdict,
    name: `技能${index}`,
    reason: '会删文件',
  });
  // `as const` makes the reviews read-only, which is why they are copied into a plain array below.
  const asks = { success: false, needConfirm: true, pendingToken: 't1', reviews: [review(0, 'dangerous')] } as const;
  results = [
    { ...asks, reviews: [...asks.reviews] },
    { success: false, error: '确认已过期或无效，请重新发起安装' },
    { success: true, skills: ['技能0'], skipped: ['../坏（名称包含非法字符）'], reviews: [review(0, 'safe')] },
  ];
  // This one button confirms, tries again after the failure and is pressed once more when the
  // installation is done.
  const next = page.locator('#agent-install-confirm');
  await page.click('#agent-skills-install');
  await page.fill('#agent-install-github-url', ' https://github.com/a/b ');
  await page.keyboard.press('Enter');
  await page.getByText('安全审查发现风险').waitFor();
  // With a dangerous verdict the button stays locked until the user has ticked that the risk is
  // known.
  expect(await next.isDisabled()).toBe(true);
  await page.getByText('我已知晓风险').click();
  await next.click();
  await page.getByText('✗ 确认已过期或无效').waitFor();
  // The address is still in the field, spaces and all, so the next press can send it again. The
  // spaces are cut off only in the request, as the comparison with `source` shows.
  expect(await page.inputValue('#agent-install-github-url')).toBe(' https://github.com/a/b ');
  await next.click();
  await page.getByText('✓ 已安装「技能0」（安全审查通过）；未安装：../坏（名称包含非法字符）').waitFor();
  const source = { type: 'github', source: 'https://github.com/a/b' };
  // The expired token isn't used a second time: after the failure the page starts over from the
  // source.
  expect(installs).toEqual([source, { type: 'confirm', pendingToken: 't1', selected: [0] }, source]);
  await next.click();
});

test('a skill is deleted after a question, and used by a sentence in the box', async () => {
  const { page } = app;
  await page.click('.skill-card:has-text("月报")');
  await page.click('#skill-detail-modal >> text="删除"');
  await page.click('#confirm-ok');
  await expect.poll(cards).toEqual(['制作技能']);
  await page.click('.skill-card:has-text("制作技能")');
  // A built-in skill offers no deletion.
  expect(await page.locator('#skill-detail-modal >> text="删除"').count()).toBe(0);
  await page.click('text="在对话中使用此技能"');
  await expect.poll(() => page.inputValue('#agent-input')).toBe('用「制作技能」技能完成：');
  await expect.poll(() => page.isVisible('#skill-modal')).toBe(false);
  expect(await page.evaluate(() => document.activeElement?.id)).toBe('agent-input');
});

test('a skill that the agent has just made can be called at once', async () => {
  const { page, main } = app;
  // The list changes here without the page being told. The progress event sent below is what has
  // to make it load the skills again.
  skills = [...skills, skill('早报', 'lorwen-global', [])];
  const made = {
    type: 'tool_complete',
    toolName: 'create_skill',
    toolCallId: 'call_1',
    success: true,
    elapsed: 1,
  } as const;
  main.bridge.broadcast('agent-progress', made);
  await expect.poll(() => page.textContent('#agent-skills-count')).toBe('2');
  // The box still holds the sentence from the test before, and the slash has to come first.
  await page.fill('#agent-input', '');
  // Typed key by key, so that the menu has to follow each keystroke.
  await page.locator('#agent-input').pressSequentially('/早');
  await page.locator('#agent-slash-menu', { hasText: '/早报' }).waitFor();
});

test('a package on this computer is installed by the real library, and its skill is there at once', async () => {
  const real = await startApp({ engine: new RecordedAgent().register, data: {} });
  try {
    const { page, main, userData } = real;
    mkdirSync(join(userData, 'pack/summary'), { recursive: true });
    writeFileSync(join(userData, 'pack/summary/SKILL.md'), '---\nname: 小结\ndescription: 写一段小结\n---\n三句话。');
    const archive = join(userData, 'summary.tar.gz');
    // With -C the archive holds `summary` at its top and not the whole path from the root.
    execFileSync('tar', ['-czf', archive, '-C', join(userData, 'pack'), 'summary']);
    // Stands in for the file dialog, which a test can't operate. It returns the full path, while
    // the page shows just the file name.
    main.host.dialog.open = async () => archive;
    await real.go('agent');
    await page.click('#agent-toolbar-skills');
    await page.click('#agent-skills-install');
    await page.getByRole('button', { name: '本地文件' }).click();
    await page.getByRole('button', { name: '选择文件', exact: true }).click();
    await expect.poll(() => page.inputValue('#agent-install-file-path')).toBe('summary.tar.gz');
    await page.click('#agent-install-confirm');
    await page.getByText('✓ 已安装「小结」').waitFor();
    await page.click('#agent-install-confirm');
    await page.locator('.skill-card', { hasText: '写一段小结' }).waitFor();
  } finally {
    // This application isn't the shared one, so it is removed here even when a step has failed.
    await real.remove();
  }
});
