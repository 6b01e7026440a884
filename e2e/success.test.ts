/*
 * Uses the forms of the app while one of their data files can't be written, and checks that the
 * user is told, gains and loses nothing, and finds the typed text again. FORMS lists what to do,
 * and data gives each form something to work on. For each file of a form, useInVain loads the page
 * anew, takes stock, works the form inside without, and returns an Outcome. The test gathers these
 * by name and compares them all at once. As refused changes must leave nothing behind, the same
 * data can serve one form after another.
 */
import type { Page } from 'playwright-core';
import { expect, test, vi } from 'vitest';
import {
  EXPORT_KEY_WHITELIST,
  type LoadedKey,
  type SessionStoreKey,
  type StoreKey,
} from '../src/shell/store/shared/keys';
import type { Route } from '../src/shell/ui/page/api';
import { type App, startApp } from './harness/app';
import { without } from './harness/without';
import { startModelServer } from './servers/chat-model';

/**
 * One form and how to work it: go to `at`, click `open`, fill `typed`, then do `press`. It is run
 * once for each entry in `files`, each time with that one file refused.
 */
interface Form {
  /**
   * Part of the key under which a result is kept, so it must differ from form to form; otherwise
   * one result would replace another unseen.
   */
  name: string;
  /** Where it stands. */
  at: [module: Route, subModule?: string];
  /** The data files that it writes: without one of them it has failed. */
  files: (StoreKey | SessionStoreKey)[];
  /** What is pressed before the typing. */
  open?: string[];
  /** Texts by their fields. They must be there again. */
  typed?: Record<string, string>;
  /** Buttons and keys; "menu" before a button opens its menu. */
  press: string[];
  /** How the notice begins, if it isn't the store's; "" for a dialog that says it. */
  says?: string;
}

/**
 * Months count from 0, so this is 5 March 2026, nine o'clock local time. The records in data are
 * dated the day before or earlier that month, and the dates typed into forms lie after it.
 */
const now = new Date(2026, 2, 5, 9);
const diary = { '#diary-text': '今天下了一整天的雨' };
const bill = { '#txn-amount': '12.5', '#txn-note': '牛肉面' };
/**
 * Typed texts are compared letter by letter with what the field gives back, so they have to be
 * written in the field's own form: '3' and not '3.0', a date with its zeros.
 */
const newGoal = {
  '#goal-title': '读完《三体》',
  '#goal-total': '3',
  '#goal-unit': '本',
  '#goal-deadline': '2026-05-01',
};

/**
 * The type is needed: without it the list would widen to string[] and no longer fit `files`.
 */
const CHECK_IN: StoreKey[] = ['moodRecords', 'checkInData'];

/**
 * Entries in `open` are plain clicks; keys and "menu" work in `press` alone, which is why the form
 * that cuts connections opens its menu there. A form with two files runs twice: deleting a diary
 * is tried once without the trash and once without the diaries, and neither try may leave a
 * half-done move. The place in the list decides which part of the test runs the form.
 */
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
  {
    name: '添加分类',
    at: ['settings', 'data'],
    files: ['customCategories'],
    open: ['#settings-manage-categories'],
    typed: { '#categories-expense-input': '养猫' },
    press: ['#categories-expense-add'],
  },
  {
    name: '删除分类',
    at: ['settings', 'data'],
    files: ['customCategories'],
    open: ['#settings-manage-categories'],
    press: ['#categories-expense-tags button'],
  },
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
    name: '删除反省要点',
    at: ['memo', 'reflection'],
    files: ['dailyReflections'],
    open: ['.reflection-card'],
    press: ['.reflection-points [aria-label="删除"]'],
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
  {
    name: '写节点',
    at: ['workmode'],
    files: ['workModeProjects'],
    open: ['.workmode-node [data-act=menu]', '#wm-node-menu >> text=编辑内容'],
    typed: { '.wm-editing': '爬山' },
    press: ['Escape'],
  },
  {
    name: '删除节点',
    at: ['workmode'],
    files: ['workModeProjects'],
    press: ['.workmode-node [data-act=menu]', 'text=删除节点'],
  },
  {
    name: '断开连线',
    at: ['workmode'],
    files: ['workModeProjects'],
    press: ['menu .workmode-node', 'text=断开所有连线'],
  },
  {
    name: '删除项目',
    at: ['workmode'],
    files: ['trash', 'workModeProjects'],
    press: ['menu .wm-project-item', '#wm-project-ctx-menu >> text=删除', '#confirm-ok'],
  },
  { name: '聊天', at: ['ai'], files: ['aiChatHistory'], typed: { '#ai-input': '你好' }, press: ['Enter'] },
  {
    name: '清除聊天',
    at: ['ai'],
    files: ['aiChatHistoryArchive', 'aiChatHistory'],
    press: ['#ai-clear-btn', '#confirm-ok'],
  },
  {
    name: '人生设计',
    at: ['ai'],
    files: ['lifeDesignSession'],
    // Lorwen speaks first.
    open: ['#ai-life-design-btn', '#ai-messages >> text=嗯，接着说。', '#ai-send-btn:text-is("发送")'],
    typed: { '#ai-input': '健康 6 分' },
    press: ['Enter'],
  },
  {
    name: '交给 Agent',
    at: ['agent'],
    files: ['agentChatHistory_session_1'],
    typed: { '#agent-input': '把总价算对' },
    press: ['Enter'],
  },
  {
    name: '对话回退',
    at: ['agent'],
    files: ['agentChatHistory_session_1'],
    press: ['menu #agent-messages .user', 'text=对话回退到此处'],
  },
  {
    name: '隐藏技能',
    at: ['agent'],
    files: ['agentHiddenSkills'],
    open: ['#agent-toolbar-skills', '.skill-card'],
    press: ['#skill-detail-modal >> text=隐藏'],
  },
  {
    name: '新建定时任务',
    at: ['settings', 'cron'],
    files: ['cronJobs'],
    open: ['#cron-add'],
    typed: { '#cron-name': '喝水', '#cron-title': '该喝水了' },
    press: ['#cron-save'],
    says: '',
  },
  {
    name: '停用定时任务',
    at: ['settings', 'cron'],
    files: ['cronJobs'],
    press: ['.cron-job .switch'],
    says: '更新失败',
  },
  {
    name: '删除定时任务',
    at: ['settings', 'cron'],
    files: ['cronJobs'],
    press: ['.cron-job >> text=删除', '#confirm-ok'],
    says: '删除失败',
  },
  {
    name: 'Agent 指令',
    at: ['settings', 'agent-run'],
    files: ['agentConfig'],
    typed: { '#agent-system-prompt': '说中文' },
    press: ['Tab'],
  },
  {
    name: '天气来源',
    at: ['settings', 'weather'],
    files: ['qweatherApiHost'],
    typed: { '#qweather-api-host': 'a.example' },
    press: ['Tab'],
  },
  {
    name: '天气来源的 Key',
    at: ['settings', 'weather'],
    files: ['qweatherApiKey'],
    typed: { '#qweather-api-key': 'k' },
    press: ['Tab'],
  },
  {
    name: '考我邀请',
    at: ['settings', 'general'],
    files: ['learningRewardSettings'],
    press: ['.switch:has(#settings-quiz-invite-on)'],
  },
  {
    name: '联网搜索',
    at: ['settings', 'extensions'],
    files: ['searchConfig'],
    typed: { '#search-api-key': 'k' },
    press: ['Tab'],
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
  {
    name: '打扮',
    at: ['pet'],
    files: ['petAppearance'],
    open: ['[aria-label^="角色形象定制"]', '.pet-room-tiles button:not(.active)'],
    press: ['text=保存形象'],
  },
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

/**
 * What the forms find when they start. Many entries are there for a certain form: the completed
 * task for clearing, the trash entry for restoring, the category for deleting, the link from the
 * first node to the second for cutting. The nodes stand at x 48 and 348 and are 220 wide, so the
 * first ends at 268 and they don't cover each other. The scheduled job is next due at twice the
 * present time, far in the future, so it doesn't come due during the test.
 */
const data = {
  sfxHintShown: true,
  // Without a conversation, the Agent's page makes its first one.
  agentSessions: Object.fromEntries(
    ['session_1', 'session_2'].map((id) => {
      const times = { createdAt: now.toISOString(), lastActiveAt: now.toISOString() };
      // The id is both the key and a field. The current session and the chat history's key name
      // session_1 as well, so a change of these ids has to be made in all those places.
      return [id, { id, name: id, ...times, messageCount: 0, permissions: { write: false, exec: false } }];
    }),
  ),
  agentConfig: { maxTurns: 30 },
  agentCurrentSession: 'session_1',
  agentCurrentWorkspace: '/projects/shop',
  agentChatHistory_session_1: ['user', 'assistant'].map((role, n) => ({
    type: 'message',
    role,
    content: '算总价',
    timestamp: n + 1,
  })),
  weatherSource: 'qweather',
  qweatherApiHost: 'b.example',
  qweatherApiKey: 'x',
  aiChatHistory: [{ id: 'msg_1', role: 'user', content: '早上好', ts: now.getTime() }],
  aiChatHistoryArchive: [{ id: 'msg_0', role: 'user', content: '你是谁', ts: 1 }],
  customCategories: [{ type: 'expense', name: '养花' }],
  cronJobs: [
    {
      id: 'cj_1',
      name: '早报',
      type: 'every',
      spec: '60',
      enabled: true,
      executor: 'notify',
      payload: { title: '早报' },
      createdAt: 1,
      lastRunAt: null,
      nextRunAt: now.getTime() * 2,
      runningSince: null,
    },
  ],
  lifeDesignSession: {
    id: 'ld_1',
    createdAt: 1,
    updatedAt: 1,
    stage: 'design',
    blueprint: null,
    messages: [{ id: 'ldm_1', role: 'user', content: '开始吧', ts: 1 }],
  },
  workModeProjects: [
    {
      id: 'wmproj_1',
      name: '新书',
      viewport: { x: 0, y: 0, zoom: 1 },
      createdAt: 1,
      updatedAt: 1,
      nodes: ['开头', '结尾'].map((title, n) => ({
        id: `wmnode_${n}`,
        type: 'text',
        title,
        content: '',
        x: 48 + 300 * n,
        y: 200,
        width: 220,
        height: 120,
        collapsed: false,
        connections: n ? [] : [{ nodeId: 'wmnode_1' }],
        createdAt: 1,
      })),
    },
  ],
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
  dailyReflections: [
    {
      id: 'r',
      date: '2026-03-04',
      qaList: [],
      createdAt: 1,
      updatedAt: 1,
      reflectionList: [{ type: 'good', text: '早睡了' }],
    },
  ],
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
  // List and flag live on the page's window, because later calls into the page have to reach them.
  // A reload wipes them together with the observer, so this must be called after the page has
  // loaded and before the form is used.
  await page.evaluate(() => {
    const notices: string[] = [];
    Object.assign(window, { notices, hasFailed: false });
    // An observer also catches a toast that has vanished by the time the test asks. It looks at
    // the added nodes themselves, not inside them, so a toast has to be added as an element of its
    // own that already bears its classes.
    new MutationObserver((changes) => {
      for (const { addedNodes } of changes)
        for (const node of addedNodes)
          if (node instanceof Element && node.matches('.toast')) {
            notices.push(node.textContent!);
            // Stays true once set, even when the toast is gone, so a wait that begins later still
            // sees it.
            if (node.matches('.error')) Object.assign(window, { hasFailed: true });
          }
    }).observe(document.body, { childList: true, subtree: true });
  });
  // Empties the list in place, since the observer keeps adding to this same array. A second call
  // gives only what has been said since the first.
  return () => page.evaluate(() => (window as never as { notices: string[] }).notices.splice(0));
}

/** Whatever becomes of the disk, what is being typed is a draft, and models cost what they cost. */
const PASSING: string[] = ['aiInputDraft', 'agentInputDraft', 'unsavedNotes', 'chatCostStats', 'agentCostStats'];

/** All that the user owns and has earned, by key. */
const possessions = (page: Page): Promise<Record<string, string>> =>
  page.evaluate(
    (keys) => {
      // Of the pet only the coins count. Other changes in its state don't appear among the changed
      // keys.
      const { coins } = window.Store!.load('petState', {} as never);
      // Asks the page's store and not the files, as this is what the user is shown.
      const values = keys.map((key) => [key, key === 'petState' ? coins : window.Store!.load(key as LoadedKey)]);
      // As text, lists and objects can be compared by content with a plain !==. The order of their
      // properties counts too.
      return Object.fromEntries(values.map(([key, value]) => [key, JSON.stringify(value)]));
    },
    EXPORT_KEY_WHITELIST.filter((key) => !PASSING.includes(key)),
  );

/**
 * Inputs give their value, other elements their trimmed text, as the node being edited on the work
 * page may be either. With no such element this throws; one that is merely hidden is still read.
 */
const textIn = (page: Page, field: string): Promise<string> =>
  page.$eval(field, (element) => ('value' in element ? String(element.value) : element.textContent!.trim()));

/**
 * What a run has led to. It is compared as a whole, so a second notice, such as praise after the
 * failure, is as wrong as none.
 */
interface Outcome {
  /**
   * Notices in the order of their coming, each cut before its first full-width colon.
   */
  said: string[];
  /** Keys of what the user owns now that was not so before, or no longer. */
  changed: string[];
  /**
   * What the fields hold at the end, by the same selectors as in the form.
   */
  typed: Record<string, string>;
}

async function press(page: Page, button: string): Promise<void> {
  // A capital first letter means a key, such as Enter or Tab, so a selector must not begin with
  // one. For "menu .wm-project-item" the first five characters are cut off, and .wm-project-item
  // gets a right click.
  if (/^[A-Z]/.test(button)) await page.keyboard.press(button);
  else if (button.startsWith('menu ')) await page.click(button.slice(5), { button: 'right' });
  else await page.click(button);
}

/**
 * Works one form while `file` can't be written and tells what came of it. It throws if a button
 * can't be clicked, no failure is announced in time, or a typed field is gone at the end; the
 * caller turns that into text. Runs on the same page have to follow one another, as each begins
 * with a reload.
 */
async function useInVain(app: App, form: Form, file: string): Promise<Outcome> {
  const { page } = app;
  const { at, open = [], typed = {} } = form;
  // Without what the last form has left behind.
  await page.reload();
  // The splash screen has faded once the app has started. If the element isn't there yet, the
  // comparison is false and the wait goes on.
  await page.waitForFunction(() => document.getElementById('splash-screen')?.style.opacity === '0');
  await page.evaluate(([module, subModule]) => window.Router?.navigateTo(module, subModule), at);
  // Waits for the change of pages to finish, so that the clicks meet a page at rest.
  await page.waitForFunction(() => !window.Motion?.isBusy);
  // Taken once the page is open and before anything is pressed, so what opening it stores isn't
  // blamed on the form.
  const before = await possessions(page);
  const notices = await watchNotices(page);
  // Filled inside the callback below, that is, while the file is still refused. Read afterwards,
  // it might show a later, successful save.
  const outcome: Outcome = { said: [], changed: [], typed: {} };
  await without(app, file, async () => {
    // Already under the refusal, so opening a dialog may itself cause a failed save and a notice.
    for (const button of open) await page.click(button);
    for (const [field, text] of Object.entries(typed)) await page.fill(field, text);
    // The wait that follows ends with an error toast or with a confirm dialog that speaks of a
    // failure. The dialog matters for forms whose `says` is empty, as they bring no toast.
    for (const button of form.press) await press(page, button);
    // On a busy machine a notice may be gone before anybody looks for it.
    await page.waitForFunction(
      () =>
        'hasFailed' in window &&
        (window.hasFailed || document.getElementById('confirm-message')?.textContent.includes('失败')),
    );
    // Moves the page's clock on by a second, so that timers due by then fire and a belated notice
    // of success is caught as well.
    await page.clock.runFor(1000);
    // The notice may be about what `open` did: the disk's answer to the last press is still on its way then.
    for (const [field, text] of Object.entries(typed))
      await vi.waitFor(async () => expect(await textIn(page, field)).toBe(text), 3000).catch(() => {});
    // '更新失败：' with a reason behind it becomes '更新失败'. The reason isn't compared, but the part
    // before the colon must match in full.
    outcome.said = (await notices()).map((notice) => notice.split('：')[0]!);
    const after = await possessions(page);
    // Both snapshots have the same list of keys, so going through one is enough. A value that has
    // vanished differs from its old text and is found too.
    outcome.changed = Object.keys(after).filter((key) => after[key] !== before[key]);
    // Read once more without a catch around it: a wrong text ends up in the result and shows in
    // the comparison, where the wait above merely gave up.
    for (const field of Object.keys(typed)) outcome.typed[field] = await textIn(page, field);
  });
  return outcome;
}

/**
 * Parts run side by side, and each takes every fifth form: part 2 gets the places 2, 7, 12 and so
 * on. More parts mean shorter runs but more applications open at the same time.
 */
const PARTS = 5;
/** Some twenty forms, each on a page that is loaded anew. */
const LIMIT_MS = 400_000;

// Each part has an application of its own.
test.concurrent.each([...Array(PARTS).keys()])(
  'what the disk did not take is no success: nothing is earned or praised, and what was typed is there again (%i)',
  async (part) => {
    // The life design form waits for this very sentence before it types, so the two have to be
    // changed together.
    const server = await startModelServer({ text: ['嗯，接着说。'] });
    // Built here and not in data, because the address is known only once the server runs.
    const aiConfig = { baseUrl: server.url, apiKey: 'k', model: 'm', permissions: [] };
    // The cast turns off type checking for the data, so a misspelt key in it isn't reported by the
    // compiler.
    const app = await startApp({ now, data: { ...data, aiConfig } as never });
    const outcomes: Record<string, unknown> = {};
    const wanted: Record<string, Outcome> = {};
    // The loops wait for each run before the next, as all runs of a part share one page.
    for (const form of FORMS.filter((_, place) => place % PARTS === part))
      for (const file of form.files) {
        const name = `${form.name} without ${file}`;
        // A run that breaks off leaves its error as text under its name. The others still get
        // their turn, and the comparison at the end shows all that went wrong.
        outcomes[name] = await useInVain(app, form, file).catch(String);
        // An empty `says` wants no toast at all, while one left out wants the store's own notice;
        // hence the separate test for '', which ?? would let through. Stopping a scheduled job
        // wants ['更新失败'], creating one wants [].
        wanted[name] = {
          said: form.says === '' ? [] : [form.says ?? '数据保存到磁盘失败'],
          changed: [],
          typed: form.typed ?? {},
        };
      }
    expect(outcomes).toEqual(wanted);
    await app.remove();
    await server.close();
  },
  LIMIT_MS,
);
