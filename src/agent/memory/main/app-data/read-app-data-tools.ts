/*
 * Gives the agent two read-only tools over the store: one lists the readable keys, the other reads
 * the value of one key. KEY_DESC is both that list and the whitelist of the read. A read drops
 * what isn't the user's own, narrows the rest to the days asked for and turns moments into
 * readable times, in this order. What is still longer than MAX_BYTES comes back as an overview of
 * its structure, for transactions with sums.
 */
import { roundTo } from '../../../../base/data/shared/numbers';
import { isRecord } from '../../../../base/data/shared/objects';
import { moneyOf } from '../../../../life/accounting/shared/money';
import { isPetDiary } from '../../../../life/memo/shared/diaries';
import type { TransactionRecord } from '../../../../shell/store/shared/records';
import type { ToolContext } from '../../../tools/main/context';
import { type ToolResult, toolClass } from '../../../tools/main/tool';
import { KEY_DESC } from './app-data-keys';
import { dayRange, withTimes } from './day-range';

const MAX_BYTES = 51_200; // characters of a value's JSON text
const SAMPLE = 5;
const TOP_KEYS = 20;

export const ReadAppDataTool = toolClass({
  name: 'read_app_data',
  description:
    'Read data that the user has recorded in the Lorwen desktop client: accounting, sticky notes, mind maps, diaries, tasks, study goals, moods, body stats, challenges, achievements, life-sim attributes and more. READ-ONLY. Use it when the user asks you to analyse their own records or to write reports from them. Pass a known data key; call list_app_data_keys first when unsure. Of long data you only get an overview: narrow it with date_from and date_to.',
  inputSchema: {
    type: 'object',
    properties: {
      key: {
        type: 'string',
        description:
          'The data key: transactions, budgets, customCategories, stickynotes, stickyFolders, workModeProjects, diaries, tasks, studyGoals, checkInData, moodRecords, currentMood, userData, aiMemories, aiUserProfile, aiChatHistory, trash, searchHistory, bodyStats, challengeEvents, challengeInstances, userAchievements or lifeSimStats. list_app_data_keys tells all.',
      },
      date_from: { type: 'string', description: 'Only what belongs to this day or a later one, YYYY-MM-DD' },
      date_to: { type: 'string', description: 'Only what belongs to this day or an earlier one, YYYY-MM-DD' },
    },
    required: ['key'],
  },
  // Missing dates become "", which is no limit; without either, dayRange gives null and the value
  // is read whole. A malformed date throws here, before the store is asked.
  implementation: ({ key, date_from, date_to }, { store }) =>
    read(key, store, dayRange(date_from ?? '', date_to ?? '')),
});

function read(key: string, store: ToolContext['store'], ofThese: ReturnType<typeof dayRange>): ToolResult {
  const description = KEY_DESC.get(key);
  // Compared with undefined, as a key with an empty description is readable too.
  if (description === undefined)
    throw new Error(
      `不可读取的数据键: "${key}"。aiConfig 等含密钥或无意义的数据被排除。调用 list_app_data_keys 查看可读列表。`,
    );
  // Damaged data is a failure, while data never recorded is a success with exists: false further
  // down, so the model can tell the two apart.
  if (store.isLost(key)) {
    const message = `「${key}」数据格式异常，无法解析为 JSON`;
    return { success: false, error: message, message, data: { key, exists: true, parse_error: true } };
  }
  const stored = usersOwn(key, store.read(key));
  const isLong = (value: unknown): boolean => (JSON.stringify(value)?.length ?? 0) > MAX_BYTES;
  const narrowed = ofThese ? ofThese(stored) : stored;
  // The second narrowing starts from the stored value again and also cuts inside the records. A
  // goal with dated progress in March and April, asked for March, first keeps both entries; if the
  // result is too long, the April one goes.
  const value = ofThese && isLong(narrowed) ? ofThese(stored, true) : narrowed;
  // An empty array isn't null: a range in which no record lies still answers with exists: true and
  // [].
  if (value === null) {
    const message = `「${key}」暂无数据（用户尚未记录过此类内容）`;
    return { success: true, data: { key, exists: false, data: null, message } };
  }
  const shown = withTimes(value);
  // Takes the records from before withTimes, which replaces numbers by text, but after the
  // narrowing, so the sums cover the days asked for.
  const sums = key === 'transactions' ? sumsOf(value as TransactionRecord[]) : {};
  // Measured anew, because readable times may differ in length from the numbers that isLong
  // counted.
  const length = JSON.stringify(shown).length;
  if (length <= MAX_BYTES)
    return {
      success: true,
      data: { key, exists: true, ...sums, data: shown, description, message: `已读取「${key}」` },
    };
  const message = `「${key}」数据较大（${length} 字节，约 ${Math.round(length / 3)} tokens），已返回结构概览而非完整数据。如需分析，建议让用户缩小范围（如指定月份/分类），或你直接基于概览的样本结构生成报告模板。`;
  return {
    success: true,
    data: {
      key,
      exists: true,
      truncated: true,
      total_bytes: length,
      ...sums,
      overview: overviewOf(shown),
      description,
      message,
    },
  };
}

/** Without what the pet has written, and the user's picture. */
function usersOwn(key: string, value: unknown): unknown {
  // Taken out before the narrowing and measuring, so these entries don't count towards the limit.
  if (key === 'diaries' && Array.isArray(value)) return value.filter((diary) => !isPetDiary(diary));
  if (key !== 'userData' || !isRecord(value) || !value.avatar) return value;
  // The rest is a new object; the one from the store keeps its picture.
  const { avatar, ...rest } = value;
  console.info(`[ReadAppData] userData: 已排除 avatar 字段（${Math.round(String(avatar).length / 1024)}KB）`);
  return rest;
}

/** Models add up wrongly, and long lists come without their records. */
function sumsOf(records: readonly TransactionRecord[]): object {
  const { income, expense, incomes, expenses } = moneyOf(records);
  const rounded = (kinds: typeof incomes) => kinds.map((kind) => ({ ...kind, sum: roundTo(kind.sum, 2) }));
  return { sums: { income, expense, income_by_category: rounded(incomes), expense_by_category: rounded(expenses) } };
}

/**
 * 300 records give total_count 300 and the first 5 as a sample; an object with 30 keys gives
 * key_count 30 and 20 names, without values.
 */
function overviewOf(value: unknown): object {
  if (Array.isArray(value)) return { type: 'array', total_count: value.length, sample: value.slice(0, SAMPLE) };
  if (!isRecord(value)) return {};
  const keys = Object.keys(value);
  return { type: 'object', key_count: keys.length, top_keys: keys.slice(0, TOP_KEYS) };
}

export const ListAppDataKeysTool = toolClass({
  name: 'list_app_data_keys',
  description:
    'List all readable data keys of the Lorwen client with Chinese descriptions. Call it first when unsure what user data is available.',
  inputSchema: { type: 'object', properties: {} },
  // Lists the keys whether or not anything is recorded under them.
  implementation: () => ({
    total: KEY_DESC.size,
    keys: [...KEY_DESC].map(([key, description]) => ({ key, description: description || '（无说明）' })),
    note: '所有数据为只读。读取单个数据集用 read_app_data，传入上面的 key。',
  }),
});
