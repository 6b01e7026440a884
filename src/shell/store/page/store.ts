import { Listeners } from '../../../base/data/shared/listeners';
import { errorMessage } from '../../../base/data/shared/objects';
import { bridge } from '../../bridge/page/bridge';
import { modules, publish } from '../../start/page/modules';
import { MIGRATE_KEYS } from '../shared/keys';
import type { StoreApi } from './api';

/** How damaged data are named to the user; any other key goes by itself. */
const STORE_KEY_NAMES = new Map(
  Object.entries({
    diaries: '日记',
    tasks: '任务',
    transactions: '账单',
    budgets: '预算',
    stickynotes: '便利贴',
    studyGoals: '学习目标',
    moodRecords: '心情记录',
    checkInData: '打卡数据',
    aiChatHistory: 'AI 聊天记录',
    agentChatHistory: 'Agent 聊天记录',
    workModeProjects: '思维链项目',
    dailyReflections: '每日一省',
    mediaCollection: '书影音收藏',
    knowledgeCards: '知识卡片',
    knowledgeSettings: '知识库设置',
    bodyStats: '身体数据',
    challengeEvents: '挑战记录',
    lifeSimStats: '人生养成数据',
    trash: '回收站',
    agentSessions: 'Agent 会话',
    lifeDesignSession: '人生设计会话',
    lifeDesignBlueprints: '人生设计蓝图',
  }),
);

const ERROR_NOTICE_PAUSE_MS = 5000;
const CORRUPT_NOTICE_DELAY_MS = 1200;
/** Page-local mark of an interrupted take-over of earlier data. */
const MIGRATION_MARK = 'lorwenMigrationUnfinished';
const LOAD_TRIES = 3;

type Written = Promise<{ ok: true } | undefined>;

const cache = new Map<string, unknown>();
const keyListeners = new Map<string, Listeners<[unknown]>>();
const reportListener = (error: unknown): void => console.warn('[store] 被吞掉的异常:', error);
const allListeners = new Listeners<[string, unknown]>(reportListener);
const corruptKeys: string[] = [];
let errorNoticeShown = false;

function notify(key: string, value?: unknown): void {
  allListeners.emit(key, value);
  keyListeners.get(key)?.emit(value);
}

/** A copy as it will come back from the disk; a value that has no JSON form is handed on as it is, and refused there. */
function snapshotOf(value: unknown): unknown {
  try {
    const text = JSON.stringify(value);
    return text === undefined ? value : JSON.parse(text);
  } catch {
    return value;
  }
}

function save(key: string, value: unknown): Written {
  const snapshot = snapshotOf(value);
  const had = cache.has(key);
  const previous = cache.get(key);
  cache.set(key, snapshot);
  const written = bridge
    ? bridge.ipc.invoke('store-save', key, snapshot).catch((error) => {
        console.error('Store.save 磁盘写入失败:', key, error);
        if (cache.get(key) === snapshot) {
          if (had) cache.set(key, previous);
          else cache.delete(key);
          notify(key, previous);
        }
        showDiskError(error);
        return undefined;
      })
    : Promise.resolve(undefined);
  notify(key, snapshot);
  return written;
}

function showDiskError(error: unknown): void {
  if (errorNoticeShown) return;
  errorNoticeShown = true;
  setTimeout(() => {
    errorNoticeShown = false;
  }, ERROR_NOTICE_PAUSE_MS);
  modules.showToast?.(`数据保存到磁盘失败：${errorMessage(error) || '未知错误'}`, 'error');
}

async function invalidate(key: string): Written {
  cache.delete(key);
  try {
    return await bridge?.ipc.invoke('store-delete', key);
  } catch (error) {
    console.error('Store.invalidate 磁盘删除失败:', key, error);
    return undefined;
  }
}

async function preload(): Promise<void> {
  if (!bridge) return;
  const { data, corruptKeys: reported } = await loadAll(bridge);
  announceCorruptKeys(reported);
  for (const [key, value] of Object.entries(data)) cache.set(key, value);
  const usersKeys = Object.keys(data).filter((key) => (MIGRATE_KEYS as string[]).includes(key) && key !== 'appMode');
  if (usersKeys.length === 0 || localStorage.getItem(MIGRATION_MARK)) await migrate();
}

async function loadAll({ ipc }: NonNullable<typeof bridge>): Promise<{
  data: Record<string, unknown>;
  corruptKeys: string[];
}> {
  for (let tries = 1; ; tries++) {
    try {
      return await ipc.invoke('store-load-all');
    } catch (error) {
      console.warn('[Store] 磁盘加载失败:', errorMessage(error));
      if (tries === LOAD_TRIES) throw error;
    }
  }
}

function announceCorruptKeys(reported: string[]): void {
  const fresh = reported.filter((key) => !corruptKeys.includes(key));
  if (fresh.length === 0) return;
  corruptKeys.push(...fresh);
  console.error('[Store] 检测到损坏数据文件（已隔离保留）:', corruptKeys.join(', '));
  const names = corruptKeys.map((key) => STORE_KEY_NAMES.get(key) ?? key).join('、');
  const notice = `数据文件损坏：「${names}」已隔离保留，本次自动备份已暂停，可在设置-数据管理中从备份恢复`;
  setTimeout(() => modules.showToast?.(notice, 'error', 10_000), CORRUPT_NOTICE_DELAY_MS);
}

/** Takes over what earlier editions kept in the page's own storage; an interrupted take-over goes on at the next start. */
async function migrate(): Promise<void> {
  const pending = MIGRATE_KEYS.filter((key) => localStorage.getItem(key) !== null);
  if (pending.length === 0) return localStorage.removeItem(MIGRATION_MARK);
  localStorage.setItem(MIGRATION_MARK, '1');
  const moved = await Promise.all(pending.map(migrateKey));
  if (moved.every(Boolean)) localStorage.removeItem(MIGRATION_MARK);
  console.info(`[Store] 已迁移 ${moved.filter(Boolean).length} 项旧数据`);
}

async function migrateKey(key: string): Promise<boolean> {
  try {
    const value = parseOrText(localStorage.getItem(key) ?? '');
    cache.set(key, value);
    await bridge?.ipc.invoke('store-save', key, value);
    localStorage.removeItem(key);
    return true;
  } catch (error) {
    console.warn('[Store] 迁移 key 失败:', key, errorMessage(error));
    return false;
  }
}

/** Earlier editions wrote some texts without JSON encoding. */
function parseOrText(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return text;
  }
}

/** Follows a change that the main process made to a file. */
async function reload(key: string): Promise<void> {
  if (!bridge || !key) return;
  try {
    const value = await bridge.ipc.invoke('store-load', key);
    if (value === null) cache.delete(key);
    else cache.set(key, value);
    notify(key, value ?? undefined);
  } catch (error) {
    console.warn('[Store] 外部更新重载失败:', key, error);
  }
}

function on(key: string, listener: (...args: never[]) => void): () => void {
  if (key === '*') return allListeners.add(listener as (key: string, value: unknown) => void);
  const listeners = keyListeners.get(key) ?? new Listeners(reportListener);
  keyListeners.set(key, listeners);
  return listeners.add(listener as (value: unknown) => void);
}

bridge?.ipc.on('store-external-update', ({ key }) => void reload(key));

export const Store = {
  load: (key: string, fallback?: unknown) => (cache.has(key) ? cache.get(key) : fallback),
  save,
  invalidate,
  preload,
  on,
  getLoadCorruptKeys: () => [...corruptKeys],
} as StoreApi;

publish('Store', Store);
