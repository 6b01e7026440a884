/*
 * Starts the application once for each of two themes, filled with records that between them bring
 * up the coloured parts, then visits the pages one after another and collects the texts that are
 * too faint to read. The sticky note colours, cover colours and goal categories are taken from the
 * application's own lists, so an entry added there is tested without a change here. The clock is
 * fixed, because the dates of the records only mean something relative to it.
 */
import { expect, test } from 'vitest';
import { MEDIA_COVER_COLORS } from '../../src/life/media/shared/collection';
import { STICKY_COLORS } from '../../src/life/sticky-notes/shared/colors';
import { GOAL_CATEGORIES } from '../../src/life/study/shared/goals';
import { type AppOptions, startApp } from '../harness/app';
import { faintTexts } from '../harness/contrast';
import { visit } from '../harness/driver';
import { everyPage } from '../harness/pages';

/**
 * Months count from 0, so this is 15 December 2026 in local time. The due dates below lean on it:
 * 1 December is overdue, the 15th is today and the 17th is still ahead. Moving this moment means
 * moving them too.
 */
const NOW = new Date(2026, 11, 15, 20, 30);
const times = { createdAt: NOW.getTime(), updatedAt: NOW.getTime() };
const iso = NOW.toISOString();
/**
 * A completed task gets NOW as its completedAt and an open one gets null, so the two fields can't
 * contradict each other.
 */
const task = (id: string, dueDate: string | null, priority: string | null, completed = false) => ({
  ...{ id, text: '交报告', completed, completedAt: completed ? NOW.getTime() : null, period: 'daily' },
  ...{ dueDate, time: '09:00', priority, repeat: null, createdAt: NOW.getTime() },
});
const gain = (attribute: string) => ({
  ...{ id: attribute, timestamp: iso, actionType: 'task-complete', sourceId: attribute },
  ...{ attribute, value: 2, valid: true, metadata: {} },
});
const bill = (id: string, type: string, category: string) => ({
  ...{ id, type, category, amount: 1241.5, date: '2026-12-14', note: '', timestamp: 1 },
});
const node = { type: 'text', title: '留存', content: '41%', width: 160, height: 90, collapsed: false, connections: [] };

/** One of everything that has a colour of its own. */
const DATA = {
  diaries: [{ id: 'diary_1_1', date: '2026-12-15', content: '讲完了汇报', timestamp: 1 }],
  tasks: [
    task('late', '2026-12-01', 'high'),
    task('today', '2026-12-15', 'medium'),
    task('later', '2026-12-17', 'low'),
    task('done', null, null, true),
  ],
  transactions: [
    bill('txn_1_1', 'income', '工资'),
    bill('txn_1_2', 'expense', '餐饮'),
    bill('txn_1_3', 'expense', '交通'),
  ],
  budgets: { '2026-12': 1000 },
  studyGoals: GOAL_CATEGORIES.map((category, index) => ({
    ...{ id: `goal_1_${index}`, title: '练习', total: 10, completed: 2 * index, unit: '次', category },
    ...{ deadline: '2026-12-20', dailyTarget: 0, weeklyTarget: 0, progressLog: [], ...times },
  })),
  stickynotes: [...STICKY_COLORS.keys()].map((color, index) => ({
    ...{ id: `sticky_${index}`, title: '车位', content: 'B2 层', color, folderId: null, ...times },
  })),
  mediaCollection: [...MEDIA_COVER_COLORS.keys(), '#ffffff'].map((coverColor, index) => ({
    ...{ id: `media-1-${1000 + index}`, type: 'book', title: '活着', status: 'done', star: 4, review: '' },
    ...{ coverColor, doneAt: NOW.getTime(), ...times },
  })),
  bodyStats: {
    heightCm: 168,
    records: ['2026-12-01', '2026-12-10'].map((date) => ({
      id: date,
      date,
      weight: 62,
      createdAt: iso,
      updatedAt: iso,
    })),
  },
  lifeSimEvents: ['strength', 'wisdom', 'experience', 'wealth', 'composure'].map(gain),
  workModeProjects: [
    { id: 'wmproj_1_a', name: '汇报', nodes: [{ ...node, id: 'wmnode_1_1', x: 400, y: 200, createdAt: 1 }], ...times },
  ],
  challengeInstances: [{ id: 'c-1', definitionId: 'self-drive-50', status: 'active', startDate: '2026-12-01' }],
  challengeActiveInstanceId: 'c-1',
} as unknown as AppOptions['data'];

test.each(['classic', 'journal'] as const)('every text of every page can be read (%s)', async (appTheme) => {
  // The theme is stored along with the records, so it holds from the first drawing on.
  const app = await startApp({ now: NOW, data: { ...DATA, appTheme }, size: { width: 1280, height: 2400 } });
  const { page } = app;
  // Without animations a text isn't measured halfway through a fade, when it would look fainter
  // than it ends up.
  await page.emulateMedia({ reducedMotion: 'reduce' });
  // Collected by address and compared once at the end, so a failure lists the faint texts of all
  // pages visited instead of stopping at the first.
  const faint: Record<string, string[]> = {};
  for (const address of await everyPage(page)) {
    await visit(page, address);
    const found = await faintTexts(page);
    if (found.length > 0) faint[address] = found;
  }
  expect(faint).toEqual({});
});
