/*
 * Gives each ordinary list of the store some broken elements between good ones and checks that
 * only the broken ones are left out of what the pages load. The same data comes in three ways:
 * from files at the start, from an import and from a backup. After each of them expectGoodOnes
 * looks at pages and lists, and then changeAll saves every list and checks that the broken
 * elements are still in the stored data. The table GOOD feeds both the data and the checks, so the
 * two can't drift apart.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import type { Form } from '../../src/shell/store/shared/forms';
import type { KeyInfo } from '../../src/shell/store/shared/key-info';
import { STORE_KEYS, type StoreKey } from '../../src/shell/store/shared/keys';
import { type App, startApp } from '../harness/app';
import { visit } from '../harness/driver';

const now = new Date(2026, 2, 5, 9);
const ms = now.getTime();

/** A record for each list; every text is the list's own. */
const GOOD: { [K in StoreKey]?: object } = {
  diaries: { id: 'diary_1', date: '2026-03-04', content: '河边的银杏黄了', timestamp: ms },
  diaryDrafts: { date: '2026-03-04', diaryId: null, text: '写到一半', savedAt: ms },
  otherServices: { form: 'main', service: 'a.example', apiKey: 'sk-旧' },
  formDrafts: { form: 'txn-edit-modal', id: 'txn_2', typed: { note: '半杯奶茶' }, seen: { note: '' }, savedAt: ms },
  tasks: { id: 'task_1', text: '给花浇水', period: 'daily', completed: false, createdAt: ms },
  stickynotes: {
    id: 'sticky_1',
    title: '周末去看海',
    content: '',
    color: 'blue',
    folderId: null,
    createdAt: ms,
    updatedAt: ms,
  },
  stickyFolders: { id: 'folder_1', name: '旅行计划', order: 1, createdAt: ms },
  mediaCollection: {
    id: 'media-1',
    title: '花样年华',
    type: 'movie',
    status: 'done',
    star: 5,
    review: '',
    coverColor: 'rose',
  },
  transactions: {
    id: 'txn_1',
    type: 'expense',
    category: '餐饮',
    amount: 9,
    date: '2026-03-04',
    note: '牛肉面加蛋',
    timestamp: ms,
  },
  customCategories: { type: 'expense', name: '养猫' },
  chatCards: { id: 'msg_1', asked: ms, entries: [] },
  aiTurningPoints: { id: 'mem_2', content: '换了工作' },
  studyGoals: {
    id: 'goal_1',
    title: '读完三体',
    total: 3,
    completed: 1,
    unit: '本',
    category: '阅读',
    createdAt: ms,
    progressLog: [],
  },
  dailyReflections: {
    id: 'reflection_1',
    date: '2026-03-03',
    qaList: [],
    reflectionList: [{ type: 'good', text: '早睡了' }],
  },
  dailyReflectionSummaries: { date: '2026-03-03', summary: '你在慢慢变好', sourceDates: [], updatedAt: ms },
  moodRecords: { date: '2026-03-04', mood: 'happy', createdAt: ms, updatedAt: ms },
  trash: {
    id: 'trash_1',
    type: 'task',
    label: '洗车的事',
    deletedAt: ms,
    item: { id: 'task_9', text: '洗车的事', createdAt: ms },
  },
  aiChatHistory: { id: 'msg_1', role: 'assistant', content: '今天过得怎么样', ts: ms },
  aiChatHistoryArchive: { id: 'msg_0', role: 'user', content: '你好', ts: ms },
  aiMemories: {
    id: 'mem_1',
    type: 'experience',
    content: '喜欢爬山',
    valence: 'positive',
    importance: 3,
    emotion_tags: [],
  },
  aiModelPresets: {
    id: 'preset_1',
    name: '家里的模型',
    baseUrl: 'http://localhost:1',
    model: 'm',
    apiKey: '',
    isSeed: false,
  },
  aiEmotionLog: { ts: ms, signal: 'sad', date: '2026-03-04' },
  lifeSimEvents: {
    id: 'e-1',
    timestamp: now.toISOString(),
    actionType: 'diary',
    sourceId: 'd',
    attribute: 'wisdom',
    value: 5,
    valid: true,
    metadata: {},
  },
  lifeSimMilestones: { key: 'first_diary', title: '第一篇日记', description: '', unlockedAt: now.toISOString() },
  challengeInstances: {
    id: 'c-1',
    definitionId: 'self-drive-50',
    status: 'active',
    startDate: '2026-03-01',
    completedAt: null,
    version: 1,
  },
  challengeEvents: {
    id: 'c-e',
    seq: 1,
    instanceId: 'c-1',
    definitionId: 'self-drive-50',
    itemId: 'read',
    date: '2026-03-04',
    eventType: 'item_complete',
    actor: 'manual',
    recordedAt: now.toISOString(),
  },
  userAchievements: {
    id: 'c-u',
    definitionId: 'learning-pomodoro-first',
    instanceId: '',
    unlockedAt: now.toISOString(),
    equipped: false,
    equippedOrder: -1,
  },
  pomodoroHistory: { id: '1-a', minutes: 25, endedAt: ms },
  knowledgeCards: { id: 'kcard_1', title: '番茄工作法', points: [], createdAt: ms },
  lifeDesignBlueprints: { id: 'ldbp_1', createdAt: ms, title: '个人人生设计蓝图', chapters: [] },
  workModeProjects: {
    id: 'wmproj_1',
    name: '新书',
    nodes: [],
    viewport: { x: 0, y: 0, zoom: 1 },
    createdAt: ms,
    updatedAt: ms,
  },
  cronJobs: { id: 'cj_1', name: '早报', type: 'every', spec: '60', payload: {}, enabled: false },
};
/**
 * Takes the keys whose form is an array, without those loaded on demand or written under a lock.
 * The choice is made from STORE_KEYS, so a new list joins the test by itself.
 */
const keys = (Object.entries(STORE_KEYS) as [StoreKey, KeyInfo][])
  .filter(([, { form, onDemand, writer }]) => Array.isArray(form) && !onDemand && writer !== 'locked')
  .map(([key]) => key);
/**
 * Lists with a record in GOOD get null, a text and an object without the needed fields. Lists
 * without one hold texts, where a text would be good, so they get only null and the object.
 */
const oddOf = (key: StoreKey): unknown[] => {
  // A card may lack any field.
  if (key === 'knowledgeCards') return [null, '别的东西'];
  return GOOD[key] ? [null, '别的东西', { odd: true }] : [null, { odd: true }];
};
/** As little as reaches the features. */
function bareOf(form: Form): unknown {
  // Texts and numbers get a value that isn't empty or zero, so the bare record passes as filled
  // in.
  if (form === 'text') return '寥寥';
  if (form === 'number') return 1;
  if (form === 'flag' || Array.isArray(form)) return form === 'flag' ? false : [];
  // Optional fields end in "?" and "*" stands for no single field, so both are left out: { id:
  // 'text', 'note?': 'text' } becomes { id: '寥寥' }. Nested forms are built in the same way.
  const needed = Object.entries(form).filter(([name]) => name !== '*' && !name.endsWith('?'));
  return Object.fromEntries(needed.map(([name, part]) => [name, bareOf(part)]));
}
/**
 * The form of a list is an array whose first element describes one record. It works only for keys
 * of the filtered list above, since others may have no such form.
 */
const elementForm = (key: StoreKey): Form => (STORE_KEYS[key] as KeyInfo).form![0 as never];
/**
 * The tasks, for example, become null, a bare record, the good one, a text and { odd: true }. With
 * broken elements on both sides of it, the good one is lost if reading stops at the first fault or
 * cuts off the rest.
 */
const data = {
  ...Object.fromEntries(
    keys.map((key) => [key, [oddOf(key)[0], bareOf(elementForm(key)), GOOD[key] ?? '爬山', ...oddOf(key).slice(1)]]),
  ),
  aiConfig: { baseUrl: 'http://localhost:1', apiKey: 'k', model: 'm' },
  // As long as they are kept, their conversations are remembered.
  cronRuns: ['爬山', '新的'].map((id) => ({ id, jobId: 'cj_1', startedAt: ms })),
};

/** What the pages show of the good records. */
const SHOWN: [address: string, texts: string[]][] = [
  ['memo/diary', ['河边的银杏黄了']],
  ['memo/task', ['给花浇水']],
  ['memo/reflection', ['早睡了', '你在慢慢变好']],
  ['memo/media', ['花样年华']],
  ['finance/monthly', ['牛肉面加蛋']],
  ['study', ['读完三体']],
  ['stickynotes', ['周末去看海']],
  ['knowledge', ['番茄工作法']],
  ['ai', ['今天过得怎么样']],
  ['challenge', ['50 天自驱力挑战']],
  ['workmode', ['新书']],
  ['settings/cron', ['早报']],
  ['calendar', ['MARCH']],
  ['welcome', ['最近成长']],
];

/**
 * Looks twice: at the texts that the pages draw, and at the lists that the page's store hands out.
 * The second covers the lists whose records show on none of these pages.
 */
async function expectGoodOnes({ page, errors }: App): Promise<void> {
  for (const [address, texts] of SHOWN) {
    await visit(page, address);
    // The same text may also stand in a hidden part of the page, so only visible matches count.
    for (const text of texts) await page.getByText(text).filter({ visible: true }).first().waitFor();
  }
  await page.click('#navbar-trash-btn');
  await page.waitForSelector('#trash-modal >> text=洗车的事');
  await page.keyboard.press('Escape');
  const seen = await page.evaluate((names) => names.map((key) => window.Store!.load(key as 'tasks')), keys);
  for (const [index, key] of keys.entries()) {
    // The good record may come back with more fields than it was given, so it is compared by the
    // fields in GOOD alone.
    expect(seen[index], key).toContainEqual(GOOD[key] ? expect.objectContaining(GOOD[key]) : '爬山');
    // The same broken elements that are missing here must be found again in changeAll, which reads
    // what is stored.
    for (const odd of oddOf(key)) expect(seen[index], key).not.toContainEqual(odd);
  }
  // The calendar has asked for holidays.
  expect(errors.filter((error) => !error.startsWith('Failed to load resource'))).toEqual([]);
}

/** Changes the good record of each list and adds another one. */
async function changeAll({ page, stored }: App): Promise<void> {
  const written = await page.evaluate(async (names) => {
    const saves = names.map((key) => {
      const list = window.Store!.load(key as 'tasks')! as unknown[];
      // The last element that was loaded tells the kind of list. Texts can't take a "changed"
      // field and stay as they are; such a list only gets one more text.
      const isText = typeof list.at(-1) === 'string';
      const changed = list.map((item) => (isText ? item : { ...(item as object), changed: true }));
      // Sets every field that may tell records apart, so that whichever one a list goes by, the
      // copy isn't taken for the record it was made from.
      const own = { id: 'new', key: 'new', ts: 1, name: 'new', date: '2026-01-01' };
      // A second unlock of the same achievement would be joined with the first.
      const unlocked = key === 'userAchievements' ? { definitionId: 'new' } : {};
      const added = isText ? '新的' : { ...(list.at(-1) as object), ...own, ...unlocked };
      // What is saved holds no broken element, because load gave none. That they are in the stored
      // data afterwards is up to the store.
      return window.Store!.save(key as 'tasks', [...changed, added] as never);
    });
    // Each save answers whether it worked, and a single refusal makes the whole result false.
    return (await Promise.all(saves)).every(Boolean);
  }, keys);
  expect(written).toBe(true);
  for (const key of keys) {
    const all = stored(key) as unknown[];
    // A save made from the cleaned list must not wipe out what the page never saw.
    for (const odd of oddOf(key)) expect(all, key).toContainEqual(odd);
    if (GOOD[key]) expect(all, key).toContainEqual(expect.objectContaining({ ...GOOD[key], changed: true }));
    // The added entry is a text in some lists and a record with the id "new" in others, so the
    // pattern allows for either.
    expect(JSON.stringify(all), key).toMatch(/新的|"new"/);
  }
}

/**
 * The confirmation is part of what leads to the reload, so it has to happen inside the callback;
 * pressed after it, the button would never be reached.
 */
const afterReload = ({ page, reload }: App, act: () => Promise<void>): Promise<void> =>
  reload(async () => {
    await act();
    await page.click('#confirm-ok');
  });

test('of each list one bad element costs itself: the others show, can be changed and added to, and it stays', async () => {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-odd-'));
  mkdirSync(join(userData, 'data'));
  // Editors on Windows begin their files with a byte-order mark.
  for (const [key, value] of Object.entries(data))
    writeFileSync(join(userData, 'data', `${key}.json`), `\uFEFF${JSON.stringify(value)}`);
  // The files must be in place before the start, as this folder is where the application finds its
  // data.
  const app = await startApp({ userData, now });
  const { page } = app;
  await expectGoodOnes(app);
  // The backup is made before the first change, so it holds the lists as they came from the files,
  // and it is what gets restored at the end.
  await page.evaluate(() => window.lorwen.ipc.invoke('save-backup-file'));
  await changeAll(app);

  // Holds the same data as the files, again with the mark in front, so the import has to cope with
  // both the mark and the broken elements.
  const buffer = Buffer.from(`\uFEFF${JSON.stringify(data)}`);
  await afterReload(app, () =>
    page.setInputFiles('#import-file-input', { name: 'export.json', mimeType: 'application/json', buffer }),
  );
  await expectGoodOnes(app);
  await changeAll(app);

  await app.go('settings', 'data');
  // Rows marked 安全副本 are passed over, so that the button belongs to the backup made above.
  await afterReload(app, () => page.click('.backup-row:not(:has-text("安全副本")) button'));
  await expectGoodOnes(app);
  await changeAll(app);
});
