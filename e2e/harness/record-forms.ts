/*
 * Describes the application's forms as data, so that one test can walk through many of them: how
 * to get to a form, which field to write into, and where its record lies in the stored data.
 * Records are reached through small pairs of functions that look one up in a value and build a
 * changed value without touching the old one. Lists of records are the basis; the body data and
 * the canvas wrap the same pair and only unpack and repack what surrounds their list. Two further
 * tables hold the forms that begin something new and the places whose fields need no such form,
 * with the reason as the key.
 */
import type { JsonRecord } from '../../src/base/data/shared/objects';
import type { StoreKey } from '../../src/shell/store/shared/keys';
import type { Route } from '../../src/shell/ui/page/api';

/** Where a record lies in the value of its key. */
interface Place {
  /**
   * The key whose whole value `find` and `put` take. Neither of them reads or writes the store:
   * the caller fetches the value and stores what `put` gives back.
   */
  key: StoreKey;
  /**
   * Gives the record itself, not a copy, and undefined where the value holds none with the id.
   */
  find: (value: unknown) => JsonRecord | undefined;
  /** The value with another record in its place; without one it is deleted. */
  put: (value: unknown, record?: JsonRecord) => unknown;
}

/**
 * A key without a value counts as an empty list. Beyond null and undefined nothing is checked: the
 * cast only tells the compiler that the value is a list.
 */
const listOf = (value: unknown): JsonRecord[] => (value ?? []) as JsonRecord[];

/**
 * A record in a key whose value is the list itself. The id is fixed here, so the functions need
 * only the value.
 */
const inList = (key: StoreKey, id: string): Place => ({
  key,
  find: (value) => listOf(value).find((record) => record.id === id),
  // flatMap replaces and deletes in one pass: [old] keeps a record, [record] puts the new one in
  // the same position, and [] drops it. From a, b, c with the id b, it gives a, new, c with a
  // record and a, c without. An id that isn't in the list changes nothing, as the record isn't
  // appended. The result is a new list in each case.
  put: (value, record) => listOf(value).flatMap((old) => (old.id !== id ? [old] : record ? [record] : [])),
});

/**
 * A record in the list under `records`, inside an object that holds other things as well.
 */
const ofBody = (id: string): Place => {
  // Used for its two functions alone, which get the inner list here and not the value of the key.
  const records = inList('bodyStats', id);
  // Without a stored value there is an empty object, whose missing `records` then count as an
  // empty list.
  const stats = (value: unknown): JsonRecord => (value ?? {}) as JsonRecord;
  return {
    key: 'bodyStats',
    find: (value) => records.find(stats(value).records),
    // The spread comes first, so that the other fields stay and only `records` is replaced. Turned
    // round, the old list would win over the new one.
    put: (value, record) => ({ ...stats(value), records: records.put(stats(value).records, record) }),
  };
};

/**
 * A node of the first project. The value is a list of projects, each with its own `nodes`.
 */
const onCanvas = (id: string): Place => {
  const nodes = inList('workModeProjects', id);
  // At least one project must be there. The exclamation mark checks nothing at run time: with an
  // empty list, reading `nodes` of the result throws.
  const first = (value: unknown): JsonRecord => listOf(value)[0]!;
  return {
    key: 'workModeProjects',
    find: (value) => nodes.find(first(value).nodes),
    // Builds a list of exactly one project, so it suits data that has no second one. The project's
    // other fields are kept by the spread.
    put: (value, record) => [{ ...first(value), nodes: nodes.put(first(value).nodes, record) }],
  };
};

/** A form in which the user changes a record. */
export interface RecordForm {
  /**
   * Tells the entries apart, as one `root` can stand both here and among the new forms.
   */
  name: string;
  /** The id of what holds all its fields. */
  root: string;
  /**
   * The module comes first, then the parts within it: ['finance', 'monthly'] is the part `monthly`
   * of `finance`.
   */
  at: [module: Route, ...subModule: string[]];
  /** What is pressed until the record stands in the form. */
  open: string[];
  /**
   * Its id must be in the data that a test starts with; otherwise `find` gives undefined and there
   * is nothing to change.
   */
  record: Place;
  /** The field that the user writes into, and what of the record it shows: a field, or one of a field's. */
  field: string;
  /**
   * A dot leads into a nested field: 'payload.title' is `title` within the record's `payload`.
   * Whoever reads it has to split it, since no field has that name.
   */
  text: string;
  /** What the phone changes of the record meanwhile. */
  other: JsonRecord;
  /**
   * A selector like those in `open`. For the node on the canvas it is the same element as in
   * `leave`, so there one press does both.
   */
  save: string;
  /** Of two versions only the user's makes sense. */
  isExact?: true;
  /** What closes it besides Escape, where it isn't its first `data-close`. */
  leave?: string;
}

/**
 * In each entry `other` leaves out the field named by `text`: the bill's note is the user's while
 * its amount changes elsewhere. So both changes can be kept, and a new entry should hold to this.
 * The steps in `open` are pressed in their order, as the later ones may exist only after the
 * earlier: the sticky note's card comes before its edit button. `>>` is Playwright's chaining,
 * which looks for the right part within what the left part found.
 */
export const RECORD_FORMS: readonly RecordForm[] = [
  {
    name: '修改账单',
    root: 'txn-edit-modal',
    at: ['finance', 'monthly'],
    open: ['.transaction-item'],
    record: inList('transactions', 'txn_1'),
    field: '#edit-txn-note',
    text: 'note',
    other: { amount: 53 },
    save: '#edit-txn-save',
  },
  {
    name: '修改目标',
    root: 'goal-edit-modal',
    at: ['study'],
    open: ['.goal-card [aria-label^="编辑"]'],
    record: inList('studyGoals', 'goal_1'),
    field: '#goal-edit-title',
    text: 'title',
    other: { completed: 5, unit: '小时' },
    save: '#goal-edit-save',
  },
  {
    name: '修改收藏',
    root: 'media-modal',
    at: ['memo', 'media'],
    open: ['.media-cover-card'],
    record: inList('mediaCollection', 'media-1'),
    field: '#media-review',
    text: 'review',
    other: { star: 4, title: '三体Ⅱ' },
    save: '#media-save-btn',
  },
  {
    name: '修改便利贴',
    root: 'sticky-detail-modal',
    at: ['stickynotes'],
    open: ['.sticky-note-card', '#sticky-edit-btn'],
    record: inList('stickynotes', 'sticky_1'),
    field: '#sticky-detail-content',
    text: 'content',
    other: { color: 'pink', title: '电影节' },
    save: '#sticky-save-btn',
  },
  {
    name: '修改日记',
    root: 'diary-edit-modal',
    at: ['memo', 'diary'],
    open: ['.diary-card [data-action=edit]'],
    record: inList('diaries', 'diary_1'),
    field: '#diary-text',
    text: 'content',
    other: { date: '2026-03-02' },
    save: '#diary-save-btn',
  },
  {
    name: '修改任务',
    root: 'task-form',
    at: ['memo', 'task'],
    open: ['.task-item-text'],
    record: inList('tasks', 'task_1'),
    field: '#task-text',
    text: 'text',
    other: { dueDate: '2026-03-09', priority: 'high' },
    save: '#task-add-btn',
    leave: '#task-cancel-btn',
  },
  {
    name: '修改定时任务',
    root: 'cron-modal',
    at: ['settings', 'cron'],
    open: ['.cron-job >> text=编辑'],
    record: inList('cronJobs', 'cj_1'),
    field: '#cron-title',
    text: 'payload.title',
    other: { spec: '120', name: '晚报' },
    save: '#cron-save',
  },
  {
    name: '修改模型',
    root: 'ai-preset-form',
    at: ['settings', 'models'],
    open: ['.model-preset >> text=编辑'],
    record: inList('aiModelPresets', 'preset_1'),
    field: '#ai-preset-model',
    text: 'model',
    other: { apiKey: 'sk-2' },
    save: '#ai-preset-save',
    leave: '#ai-preset-cancel',
    // A model's name made of two is none.
    isExact: true,
  },
  {
    name: '修改记忆',
    root: 'memory-bank-list',
    at: ['settings', 'memory'],
    open: ['.memory-card-edit'],
    record: inList('aiMemories', 'memory_1'),
    field: '.memory-edit-area',
    text: 'content',
    other: { type: 'preference' },
    save: '.memory-edit-save',
    leave: '.memory-edit-cancel',
  },
  {
    name: '写节点',
    root: 'wm-canvas-world',
    at: ['workmode'],
    open: ['.workmode-node [data-act=menu]', '#wm-node-menu >> text=编辑内容'],
    record: onCanvas('wmnode_0'),
    field: '.wm-editing',
    text: 'content',
    other: { title: '前言', x: 60 },
    save: '#wm-zoom-in',
    leave: '#wm-zoom-in',
  },
  {
    name: '修改知识卡',
    root: 'knowledge-modal',
    at: ['knowledge'],
    open: ['.knowledge-card', '#knowledge-view-actions >> text=编辑'],
    record: inList('knowledgeCards', 'kcard_1'),
    field: '#knowledge-points',
    text: 'points',
    other: { mastery: 3, title: '番茄钟' },
    save: '#knowledge-save',
  },
  {
    name: '修改身体数据',
    root: 'bs-edit-modal',
    at: ['exercise'],
    open: ['.bs-row >> text=编辑'],
    record: ofBody('bs-1'),
    field: '#bs-edit-note',
    text: 'note',
    other: { weight: 53 },
    save: '#bs-edit-save',
  },
];

/** A form that begins something new. */
export interface NewForm extends Pick<RecordForm, 'root' | 'at' | 'open' | 'field'> {}

/**
 * An empty `open` means that nothing has to be pressed once the page is there. `root` occurs once
 * in this table, but may also stand in the one above: `task-form` serves for a new task without a
 * press and for an old one after a press on its text. In selectors `nth` counts from zero, so
 * `nth=2` is the third input, and `visible=true` passes over hidden matches.
 */
export const NEW_FORMS: readonly NewForm[] = [
  { root: 'task-form', at: ['memo', 'task'], open: [], field: '#task-text' },
  { root: 'media-modal', at: ['memo', 'media'], open: ['#media-add-btn'], field: '#media-review' },
  { root: 'diary-edit-modal', at: ['memo', 'diary'], open: ['#diary-new-btn'], field: '#diary-text' },
  { root: 'txn-entry', at: ['finance', 'monthly'], open: [], field: '#txn-note' },
  { root: 'txn-budget', at: ['finance', 'monthly'], open: [], field: '#budget-input' },
  { root: 'goal-form', at: ['study'], open: [], field: '#goal-title' },
  { root: 'sticky-quick', at: ['stickynotes'], open: [], field: '#sticky-quick-title' },
  { root: 'bs-entry', at: ['exercise'], open: [], field: '#bs-waist' },
  { root: 'bs-goals', at: ['exercise'], open: [], field: '#bs-goal-target-weight' },
  { root: 'bs-week-grid', at: ['exercise'], open: [], field: '#bs-week-grid input >> nth=2' },
  { root: 'task-quick-modal', at: ['calendar'], open: ['[data-view=week]', '.week-column'], field: '#task-quick-text' },
  {
    root: 'knowledge-modal',
    at: ['knowledge'],
    open: ['#knowledge-add-btn', 'text=手动新建'],
    field: '#knowledge-points',
  },
  {
    root: 'knowledge-text-modal',
    at: ['knowledge'],
    open: ['#knowledge-add-btn', 'text=粘贴文字蒸馏 >> visible=true'],
    field: '#knowledge-text-input',
  },
  {
    root: 'reflection-point-form',
    at: ['memo', 'reflection'],
    open: ['.reflection-card', '#reflection-add-bad'],
    field: '#reflection-point-input',
  },
  { root: 'ls-profile-modal', at: ['challenge'], open: ['#ls-edit-profile-btn'], field: '#ls-input-goal' },
  { root: 'cron-modal', at: ['settings', 'cron'], open: ['#cron-add'], field: '#cron-body' },
  { root: 'ai-preset-form', at: ['settings', 'models'], open: [], field: '#ai-preset-model' },
  {
    root: 'mcp-server-form',
    at: ['settings', 'extensions'],
    open: ['#mcp-server-add'],
    field: '#mcp-server-name',
  },
  {
    root: 'categories-modal',
    at: ['settings', 'data'],
    open: ['#settings-manage-categories'],
    field: '#categories-income-input',
  },
  { root: 'pet-manual-modal', at: ['pet'], open: ['[aria-label^="饲养手册"]'], field: '#pet-manual-name-input' },
  {
    root: 'security-sensitive-card',
    at: ['settings', 'security-audit'],
    open: ['#security-advanced-toggle'],
    field: '#security-rule-value',
  },
];

/** Where fields stand that need no form of their own. */
export const OTHER_FIELDS: Readonly<Record<string, readonly string[]>> = {
  'saved while one types, or when the field is left': [
    'name-input',
    'profile-signature',
    'settings-profile',
    'qweather-key-row',
    'settings-main-model',
    'settings-utility-model',
    'settings-vision-model',
    'proxy-addresses',
    'settings-search-service',
    'settings-persona',
    'settings-agent-run',
    'settings-pet-behavior-card',
  ],
  'look for something': [
    'settings-search-input',
    'filter-date-start',
    'filter-date-end',
    'wm-search',
    'settings-fact-memory',
    'security-audit-card',
    'search-modal',
  ],
  'a name or a number, asked for in passing': ['prompt-modal'],
  'there again after a reload, as the tests of the cards show': ['knowledge-quiz-modal', 'mylink-bar'],
  'keep drafts of each conversation': ['ai-composer', 'agent-input-container'],
  'keys of services, stored with the press that connects them': ['mcp-preset-list'],
  'the same text as in another form': ['diary-focus-overlay'],
  'closing them keeps the text for the next time': ['sticky-quick-modal'],
  'their skills lie outside of the data': ['skill-edit-modal'],
};
