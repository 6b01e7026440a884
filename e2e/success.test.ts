import type { Page } from 'playwright-core';
import { expect, test } from 'vitest';
import { EXPORT_KEY_WHITELIST, type LoadedKey, type StoreKey } from '../src/shell/store/shared/keys';
import type { Route } from '../src/shell/ui/page/api';
import { type App, startApp } from './harness/app';
import { without } from './harness/without';

interface Form {
  name: string;
  /** Where it stands. */
  at: [module: Route, subModule?: string];
  /** The data files that it writes: without one of them it has failed. */
  files: StoreKey[];
  /** What is pressed before the typing. */
  open?: string[];
  /** Texts by their fields. They must be there again. */
  typed?: Record<string, string>;
  /** Buttons and keys. */
  press: string[];
}

const now = new Date(2026, 2, 5, 9);
const diary = { '#diary-text': '今天下了一整天的雨' };
const bill = { '#txn-amount': '12.5', '#txn-note': '牛肉面' };
const newGoal = {
  '#goal-title': '读完《三体》',
  '#goal-total': '3',
  '#goal-unit': '本',
  '#goal-deadline': '2026-05-01',
};

const CHECK_IN: StoreKey[] = ['moodRecords', 'checkInData'];

const FORMS: Form[] = [
  {
    name: '写日记',
    at: ['memo', 'diary'],
    files: ['diaries'],
    open: ['#diary-new-btn'],
    typed: diary,
    press: ['#diary-save-btn'],
  },
  {
    name: '添加任务',
    at: ['memo', 'task'],
    files: ['tasks'],
    typed: { '#task-text': '浇花', '#task-due-date': '2026-03-09' },
    press: ['#task-add-btn'],
  },
  {
    name: '修改任务',
    at: ['memo', 'task'],
    files: ['tasks'],
    open: ['.task-item-text'],
    typed: { '#task-text': '浇花' },
    press: ['#task-add-btn'],
  },
  { name: '完成任务', at: ['memo', 'task'], files: ['tasks'], press: ['.task-check'] },
  {
    name: '收藏电影',
    at: ['memo', 'media'],
    files: ['mediaCollection'],
    open: ['#media-add-btn'],
    typed: { '#media-title': '花样年华', '#media-review': '旗袍' },
    press: ['#media-save-btn'],
  },
  { name: '记账', at: ['finance', 'monthly'], files: ['transactions'], typed: bill, press: ['#add-transaction'] },
  {
    name: '修改账单',
    at: ['finance', 'monthly'],
    files: ['transactions'],
    open: ['.transaction-item'],
    typed: { '#edit-txn-note': '奶茶' },
    press: ['#edit-txn-save'],
  },
  {
    name: '设预算',
    at: ['finance', 'monthly'],
    files: ['budgets'],
    typed: { '#budget-input': '3000' },
    press: ['#budget-save-btn'],
  },
  { name: '添加目标', at: ['study'], files: ['studyGoals'], typed: newGoal, press: ['#add-goal'] },
  { name: '推进目标', at: ['study'], files: ['studyGoals'], press: ['.goal-card [aria-label="加 1"]'] },
  {
    name: '填写进度',
    at: ['study'],
    files: ['studyGoals'],
    open: ['.goal-amount'],
    typed: { '#prompt-input': '10' },
    press: ['#prompt-ok'],
  },
  {
    name: '修改目标',
    at: ['study'],
    files: ['studyGoals'],
    open: ['.goal-card [aria-label="编辑"]'],
    typed: { '#goal-edit-title': '读书' },
    press: ['#goal-edit-save'],
  },
  {
    name: '新建知识卡',
    at: ['knowledge'],
    files: ['knowledgeCards'],
    open: ['#knowledge-add-btn', 'text=手动新建'],
    typed: { '#knowledge-title': '复利', '#knowledge-points': '早开始' },
    press: ['#knowledge-save'],
  },
  {
    name: '修改知识卡',
    at: ['knowledge'],
    files: ['knowledgeCards'],
    open: ['.knowledge-card', '#knowledge-view-actions >> text=编辑'],
    typed: { '#knowledge-raw-text': '写了很久的笔记' },
    press: ['#knowledge-save'],
  },
  {
    name: '删除知识卡',
    at: ['knowledge'],
    files: ['trash', 'knowledgeCards'],
    open: ['.knowledge-card'],
    press: ['#knowledge-view-actions >> text=删除', '#confirm-ok'],
  },
  {
    name: '写便利贴',
    at: ['stickynotes'],
    files: ['stickynotes'],
    typed: { '#sticky-quick-title': '周末', '#sticky-quick-content': '去看海' },
    press: ['#sticky-add-btn'],
  },
  {
    name: '修改便利贴',
    at: ['stickynotes'],
    files: ['stickynotes'],
    open: ['.sticky-note-card', '#sticky-edit-btn'],
    typed: { '#sticky-detail-content': '去爬山' },
    press: ['#sticky-save-btn'],
  },
  {
    name: '归档便利贴',
    at: ['stickynotes'],
    files: ['stickynotes'],
    open: ['.sticky-note-card'],
    press: ['#sticky-archive-btn'],
  },
  {
    name: '新建文件夹',
    at: ['stickynotes'],
    files: ['stickyFolders'],
    open: ['#sticky-new-folder'],
    typed: { '#sticky-folder-list input': '旅行' },
    press: ['Enter'],
  },
  {
    name: '记身体数据',
    at: ['exercise'],
    files: ['bodyStats'],
    typed: { '#bs-weight': '60', '#bs-waist': '70' },
    press: ['#bs-save-btn'],
  },
  {
    name: '身体目标',
    at: ['exercise'],
    files: ['bodyStats'],
    typed: { '#bs-goal-target-weight': '55' },
    press: ['#bs-goals-save-btn'],
  },
  {
    name: '训练计划',
    at: ['exercise'],
    files: ['weeklyTrainingPlan'],
    typed: { '.bs-day input': '深蹲' },
    press: ['.bs-day button:text("添加")'],
  },
  {
    name: '反省要点',
    at: ['memo', 'reflection'],
    files: ['dailyReflections'],
    open: ['.reflection-card', '#reflection-add-good'],
    typed: { '#reflection-point-input': '早睡了' },
    press: ['Enter'],
  },
  {
    name: '挑战打卡',
    at: ['challenge', 'c-1'],
    files: ['challengeEvents', 'challengeProgress'],
    press: ['.js-checkin-item'],
  },
  {
    name: '成长资料',
    at: ['challenge'],
    files: ['lifeSimProfile'],
    open: ['#ls-edit-profile-btn'],
    typed: { '#ls-input-goal': '写一本书', '#ls-input-height': '170' },
    press: ['Enter'],
  },
  {
    name: '删除日记',
    at: ['memo', 'diary'],
    files: ['trash', 'diaries'],
    press: ['.diary-card [data-action=remove]', '#confirm-ok'],
  },
  { name: '删除任务', at: ['memo', 'task'], files: ['trash', 'tasks'], press: ['.task-delete', '#confirm-ok'] },
  { name: '清除已完成', at: ['memo', 'task'], files: ['trash', 'tasks'], press: ['#task-clear-btn', '#confirm-ok'] },
  {
    name: '删除收藏',
    at: ['memo', 'media'],
    files: ['trash', 'mediaCollection'],
    open: ['.media-cover-card'],
    press: ['#media-delete-btn', '#confirm-ok'],
  },
  {
    name: '删除账单',
    at: ['finance', 'monthly'],
    files: ['trash', 'transactions'],
    open: ['.transaction-item'],
    press: ['#edit-txn-delete', '#confirm-ok'],
  },
  {
    name: '删除目标',
    at: ['study'],
    files: ['trash', 'studyGoals'],
    open: ['.goal-card [aria-label="编辑"]'],
    press: ['#goal-edit-delete', '#confirm-ok'],
  },
  {
    name: '删除便利贴',
    at: ['stickynotes'],
    files: ['trash', 'stickynotes'],
    open: ['.sticky-note-card'],
    press: ['#sticky-delete-btn', '#confirm-ok'],
  },
  {
    name: '删除身体数据',
    at: ['exercise'],
    files: ['trash', 'bodyStats'],
    press: ['.bs-row >> text=删除', '#confirm-ok'],
  },
  {
    name: '重置挑战',
    at: ['challenge', 'c-1'],
    files: ['trash', 'challengeInstances'],
    press: ['text=重置挑战', '#confirm-ok'],
  },
  {
    name: '恢复',
    at: ['memo', 'task'],
    files: ['tasks', 'trash'],
    open: ['#navbar-trash-btn'],
    press: ['.trash-row >> text=恢复'],
  },
  {
    name: '彻底删除',
    at: ['memo', 'task'],
    files: ['trash'],
    open: ['#navbar-trash-btn'],
    press: ['.trash-delete', '#confirm-ok'],
  },
  {
    name: '清空回收站',
    at: ['memo', 'task'],
    files: ['trash'],
    open: ['#navbar-trash-btn'],
    press: ['#trash-clear-all', '#confirm-ok'],
  },
  {
    name: '个人资料',
    at: ['settings', 'profile'],
    files: ['userData'],
    typed: { '#settings-user-job': '木匠' },
    press: ['Tab'],
  },
  {
    name: '称呼',
    at: ['settings', 'profile'],
    files: ['userName'],
    typed: { '#settings-user-name': '小满' },
    press: ['Tab'],
  },
  {
    name: '主模型',
    at: ['settings', 'models'],
    files: ['aiConfig'],
    typed: { '#ai-base-url': 'https://a.example/v1', '#ai-api-key': 'sk-1' },
    press: ['Tab'],
  },
  {
    name: '添加模型',
    at: ['settings', 'models'],
    files: ['aiModelPresets'],
    typed: { '#ai-preset-base-url': 'https://a.example/v1', '#ai-preset-model': 'm', '#ai-preset-api-key': 'sk-1' },
    press: ['#ai-preset-save'],
  },
  { name: '签到', at: ['welcome'], files: CHECK_IN, open: ['#mood-checkin-btn'], press: ['[data-mood=happy]'] },
  {
    name: '给某天加任务',
    at: ['calendar'],
    files: ['tasks'],
    open: ['[data-view=week]', '.week-column'],
    typed: { '#task-quick-text': '浇花', '#task-quick-start': '08:00' },
    press: ['#task-quick-save'],
  },
  { name: '新建会话', at: ['agent'], files: ['agentSessions'], press: ['#agent-toolbar-new-session'] },
  {
    name: '删除会话',
    at: ['agent'],
    files: ['agentSessions'],
    open: ['#agent-session-status'],
    press: ['#session-list-rows >> text=删除'],
  },
  { name: 'Agent 恢复默认', at: ['settings', 'agent-run'], files: ['agentConfig'], press: ['#agent-config-reset'] },
  { name: '抽扭蛋', at: ['pet'], files: ['petState'], press: ['#pet-gacha-draw-btn'] },
  { name: '摸摸宠物', at: ['pet'], files: ['petState'], press: ['#pet-stage-btns button >> nth=1'] },
  {
    name: '宠物改名',
    at: ['pet'],
    files: ['petState'],
    open: ['[aria-label^="饲养手册"]'],
    typed: { '#pet-manual-name-input': '团子' },
    press: ['#pet-manual-name-save'],
  },
];

const data = {
  sfxHintShown: true,
  // Without a conversation, the Agent's page makes its first one.
  agentSessions: Object.fromEntries(
    ['session_1', 'session_2'].map((id) => {
      const times = { createdAt: now.toISOString(), lastActiveAt: now.toISOString() };
      return [id, { id, name: id, ...times, messageCount: 0, permissions: { write: false, exec: false } }];
    }),
  ),
  agentConfig: { maxTurns: 30 },
  diaries: [{ id: 'diary_1', date: '2026-03-04', content: '昨天', timestamp: 1 }],
  tasks: [
    { id: 'task_1', text: '交房租', period: 'daily', completed: false, createdAt: 1 },
    { id: 'task_2', text: '买菜', period: 'daily', completed: true, createdAt: 0 },
  ],
  mediaCollection: [
    { id: 'media-1', title: '三体', type: 'book', status: 'want', star: 0, createdAt: 1, updatedAt: 1 },
  ],
  bodyStats: { heightCm: 170, records: [{ id: 'bs-1', date: '2026-03-04', weight: 60, note: '' }] },
  transactions: [
    { id: 'txn_1', type: 'expense', category: '餐饮', amount: 9, date: '2026-03-04', note: '', timestamp: 1 },
  ],
  studyGoals: [{ id: 'goal_1', title: '跑步', total: 10, completed: 2, unit: '公里', category: '运动', createdAt: 1 }],
  knowledgeCards: [{ id: 'kcard_1', title: '番茄', points: ['专注'], createdAt: 1 }],
  trash: [
    {
      id: 'trash_1',
      type: 'task',
      item: { id: 'task_3', text: '洗车', createdAt: 1 },
      label: '洗车',
      deletedAt: now.getTime(),
    },
  ],
  dailyReflections: [{ id: 'r', date: '2026-03-04', qaList: [], reflectionList: [], createdAt: 1, updatedAt: 1 }],
  // Without any growth, opening its page would make some of the records above.
  lifeSimStats: { strength: { level: 1, exp: 1 } },
  challengeInstances: [
    {
      id: 'c-1',
      definitionId: 'self-drive-50',
      status: 'active',
      startDate: '2026-03-01',
      completedAt: null,
      version: 1,
    },
  ],
  stickynotes: [
    {
      id: 'sticky_1',
      title: '电影',
      content: '',
      color: 'yellow',
      folderId: null,
      archived: false,
      createdAt: 1,
      updatedAt: 1,
    },
  ],
};

/** Gives all that is said to the user from now on. */
async function watchNotices(page: Page): Promise<() => Promise<string[]>> {
  await page.evaluate(() => {
    const notices: string[] = [];
    Object.assign(window, { notices });
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes)
        for (const node of addedNodes)
          if (node instanceof Element && node.matches('.toast')) notices.push(node.textContent!);
    }).observe(document.body, { childList: true, subtree: true });
  });
  return () => page.evaluate(() => (window as never as { notices: string[] }).notices.splice(0));
}

/** All that the user owns and has earned, by key. */
const possessions = (page: Page): Promise<Record<string, string>> =>
  page.evaluate((keys) => {
    const { coins } = window.Store!.load('petState', {} as never);
    const values = keys.map((key) => [key, key === 'petState' ? coins : window.Store!.load(key as LoadedKey)]);
    return Object.fromEntries(values.map(([key, value]) => [key, JSON.stringify(value)]));
  }, EXPORT_KEY_WHITELIST);

const textIn = (page: Page, field: string): Promise<string> =>
  page.$eval(field, (element) => ('value' in element ? String(element.value) : element.textContent!.trim()));

interface Outcome {
  said: string[];
  /** Keys of what the user owns now that was not so before, or no longer. */
  changed: string[];
  typed: Record<string, string>;
}

async function useInVain(app: App, form: Form, file: StoreKey): Promise<Outcome> {
  const { page } = app;
  const { at, open = [], typed = {}, press } = form;
  // Without what the last form has left behind.
  await page.reload();
  await page.waitForFunction(() => document.getElementById('splash-screen')?.style.opacity === '0');
  await page.evaluate(([module, subModule]) => window.Router?.navigateTo(module, subModule), at);
  await page.waitForFunction(() => !window.Motion?.isBusy);
  const before = await possessions(page);
  const notices = await watchNotices(page);
  const outcome: Outcome = { said: [], changed: [], typed: {} };
  await without(app, file, async () => {
    for (const button of open) await page.click(button);
    for (const [field, text] of Object.entries(typed)) await page.fill(field, text);
    for (const button of press) await (/^[A-Z]/.test(button) ? page.keyboard.press(button) : page.click(button));
    await page.waitForSelector('.toast.error');
    await page.clock.runFor(1000);
    outcome.said = (await notices()).map((notice) => notice.split('：')[0]!);
    const after = await possessions(page);
    outcome.changed = Object.keys(after).filter((key) => after[key] !== before[key]);
    for (const field of Object.keys(typed)) outcome.typed[field] = await textIn(page, field);
  });
  return outcome;
}

const PARTS = 3;

// Each part has an application of its own.
test.concurrent.each([...Array(PARTS).keys()])(
  'what the disk did not take is no success: nothing is earned or praised, and what was typed is there again (%i)',
  async (part) => {
    const app = await startApp({ now, data: data as never });
    const outcomes: Record<string, unknown> = {};
    const wanted: Record<string, Outcome> = {};
    for (const form of FORMS.filter((_, place) => place % PARTS === part))
      for (const file of form.files) {
        const name = `${form.name} without ${file}`;
        outcomes[name] = await useInVain(app, form, file).catch(String);
        wanted[name] = { said: ['数据保存到磁盘失败'], changed: [], typed: form.typed ?? {} };
      }
    expect(outcomes).toEqual(wanted);
    await app.remove();
  },
);
