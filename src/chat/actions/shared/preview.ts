/*
 * Puts an action that a model proposes into one line for the user. `describeAction` looks up the
 * type in PREVIEWS, whose entries build their text from the action's raw fields and, where needed,
 * the day and diaries of the context. For types with a long text, WRITTEN says which field holds
 * it and how much is shown: `openingOf` gives that opening, and `unseenText` the whole where the
 * opening isn't all. Fields may hold anything, so entries turn them into text or check their kind
 * before use.
 */
import { type JsonRecord, ownValue } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import type { Day, DiaryRecord } from '../../../shell/store/shared/records';
import { type ActionType, type ChatAction, moodKeyOf, moodName } from './actions';
import { isPresent, textOf, trimmedText } from './fields';
import { diariesOfMonth, MAX_DELETED } from './matching';
import { CHRONOTYPES, COMFORT_STYLES, profileChanges } from './profile-changes';

/** What a preview says beyond the action itself. */
export interface PreviewContext {
  today: Day;
  /**
   * Only counted, for the deletion of a whole month.
   */
  diaries: readonly DiaryRecord[];
}

type Preview = (action: ChatAction, context: PreviewContext) => string;

/**
 * Daily has no entry: `describeTask` takes 日 for it and for any unknown period.
 */
const PERIODS = new Map<unknown, string>([
  ['weekly', '周'],
  ['monthly', '月'],
]);
const PRIORITIES = new Map<unknown, string>([
  ['high', '·高优先'],
  ['medium', '·中优先'],
  ['low', '·低优先'],
]);
const BATCHES = new Map<unknown, string>([
  ['move_to_today', '全部移到今天'],
  ['move_to_tomorrow', '全部移到明天'],
  ['move_to_next_week', '全部移到下周'],
  ['mark_all_done', '全部标记完成'],
]);

/** The text that an action writes, and how many of its characters the preview shows. */
const WRITTEN = new Map<string, readonly [field: string, shown: number]>([
  ['add_diary', ['content', 40]],
  ['add_sticky', ['content', 30]],
  ['save_memory', ['content', 50]],
  ['invoke_agent', ['task', 80]],
  ['update_custom_persona', ['instructions', 60]],
]);

/**
 * Only for types that WRITTEN lists: the lookup isn't checked, and another type would throw here.
 */
function openingOf(action: ChatAction, ending = '…'): string {
  const [field, shown] = WRITTEN.get(action.type)!;
  return cutText(textOf(action[field]), shown, ending);
}

/** The whole text that an action writes; "" when its preview shows it already. */
export function unseenText(action: ChatAction): string {
  const [field, shown] = WRITTEN.get(action.type) ?? ['', 0];
  const text = textOf(action[field]);
  // Strictly longer: a diary text of 40 characters is shown whole and gives "", one of 41 is
  // returned in full.
  return text.length > shown ? text : '';
}

const quoted = (value: unknown): string => `「${textOf(value)}」`;
/** The value behind its name, or nothing when the action lacks the field. */
const named = (name: string, value: unknown, unit = ''): string[] =>
  isPresent(value) ? [`${name}${textOf(value)}${unit}`] : [];

export const describeTask = ({ text, period, priority }: JsonRecord): string =>
  `${textOf(text)}（${PERIODS.get(period) ?? '日'}清单${PRIORITIES.get(priority) ?? ''}）`;

/**
 * Keyed by ActionType, so a new type doesn't compile until it has a preview here.
 */
const PREVIEWS: Record<ActionType, Preview> = {
  add_transaction: ({ txn_type, category, amount, date, note }, { today }) =>
    [txn_type === 'income' ? '收入' : '支出', category, `¥${textOf(amount)}`, date || today, ...(note ? [note] : [])]
      .map(textOf)
      .join(' · '),
  add_task: (action) => {
    const { batch, tasks } = action;
    // Items count even without a text, so `[{}, {}]` reads as 2; `tasks` that is no list reads as
    // 0.
    return batch && tasks ? `批量创建 ${Array.isArray(tasks) ? tasks.length : 0} 个任务` : describeTask(action);
  },
  add_diary: (action, { today }) => `${textOf(action.date || today)} · ${openingOf(action)}`,
  add_goal: ({ title, total, unit, category }) =>
    `${textOf(title)}（目标 ${textOf(total)} ${textOf(unit || '')}，分类：${textOf(category || '其他')}）`,
  // A negative delta brings its own minus, so only the others get a sign: 3 reads "+3", -3 reads
  // "-3".
  update_study: ({ title, delta, unit }) =>
    `${textOf(title)} 进度 ${Number(delta) < 0 ? '' : '+'}${textOf(delta)}${textOf(unit || '')}`,
  move_sticky: ({ note_title, folder_name }) => `${quoted(note_title)}移动到 ${textOf(folder_name || '未分类')}`,
  add_sticky: (action) => textOf(action.title || '无标题') + (action.content ? ` · ${openingOf(action, '')}` : ''),
  edit_sticky: ({ note_title, new_title, new_content }) =>
    quoted(note_title) + (new_title ? ` 改标题为${quoted(new_title)}` : '') + (new_content ? ' 改内容' : ''),
  add_sticky_folder: ({ name }) => `新建分组${quoted(name)}`,
  complete_task: ({ text }) => `完成${quoted(text)}`,
  delete_task: ({ text }) => quoted(text),
  batch_move_tasks: ({ action, task_ids }) => {
    // A missing or empty list of ids reads as all unfinished tasks, not as none.
    const scope = Array.isArray(task_ids) && task_ids.length > 0 ? `${task_ids.length} 条` : '全部未完成';
    return `批量操作 · ${BATCHES.get(action) ?? textOf(action)}（${scope}）`;
  },
  check_in: ({ date }, { today }) => `${textOf(date || today)} 打卡`,
  check_in_challenge: ({ date, tasks }, { today }) => {
    // The list may hold null, on which a plain property access would throw.
    const items = (Array.isArray(tasks) ? tasks : []).map((item) => quoted(item?.taskName || item?.taskId));
    return `${textOf(date || today)} 挑战打卡 · ${items.join('、')}`;
  },
  record_mood: ({ date, mood }, { today }) => {
    const key = moodKeyOf(mood);
    // The name stands in only where the mood is the key itself: "calm" shows 「平静」, and any other
    // wording is quoted as the model wrote it.
    return `${textOf(date || today)} · 心情${quoted(key && key === mood ? moodName(key) : mood)}`;
  },
  set_mbti: ({ mbti }) => textOf(mbti),
  set_nickname: ({ nickname }) => `设昵称为${quoted(nickname)}`,
  set_user_profile: (action) => {
    const { occupation, birthday, chronotype, comfortStyle, avoidTopics } = profileChanges(action);
    // `profileChanges` turns a null occupation into "", which has to be spelled out as cleared,
    // since an empty value would tell the user nothing. Values that it left out, such as an
    // impossible birthday, add no part.
    const parts = [
      ...named('职业→', occupation === '' ? '清空' : occupation),
      ...named('生日→', birthday),
      ...named('作息→', ownValue(CHRONOTYPES, chronotype)),
      ...named('安慰→', ownValue(COMFORT_STYLES, comfortStyle)),
      ...named('雷区→', avoidTopics === '' ? '清空' : avoidTopics),
    ];
    return parts.join('，') || '个人资料';
  },
  // The first seven characters of the day are its month: "2026-12-31" gives "2026-12".
  set_budget: ({ month, amount }, { today }) => `${textOf(month || today.slice(0, 7))} 预算 ¥${textOf(amount || 0)}`,
  // The id is shown only when no other field says which transaction is meant.
  delete_transaction: ({ id, date, category, amount, note }) =>
    [textOf(date || ''), textOf(category || ''), ...named('¥', amount), textOf(note || '')]
      .filter(Boolean)
      .join(' · ') || textOf(id),
  update_transaction: ({ id, note_keyword, new_amount, new_category }) =>
    [textOf(note_keyword || id), ...named('¥', new_amount), ...(new_category ? [textOf(new_category)] : [])].join(
      ' → ',
    ),
  delete_diary: ({ id, date }, { diaries }) => {
    const month = trimmedText(date);
    // A month such as "2026-11" has 7 characters and a full day 10, so anything longer is shown as
    // a single day. Without a date the id stands in.
    if (!month || month.length > 7) return textOf(date || id);
    const count = diariesOfMonth(diaries, month).length;
    // The warning starts at 6 diaries. Its text spells out the 5 of MAX_DELETED, so the two have
    // to change together.
    return `${month}（整月 · 将删除 ${count} 篇日记${count > MAX_DELETED ? '，超过 5 篇将被拒绝' : ''}）`;
  },
  update_diary: ({ id, date }) => `${textOf(date || id)} 修改内容`,
  delete_goal: ({ title }) => textOf(title),
  delete_sticky: ({ note_title }) => quoted(note_title),
  rename_sticky_folder: ({ old_name, new_name }) => `${quoted(old_name)} → ${quoted(new_name)}`,
  delete_sticky_folder: ({ name }) => quoted(name),
  save_memory: (action) => openingOf(action),
  invoke_agent: (action) => openingOf(action),
  update_custom_persona: (action) => openingOf(action),
  add_body_record: ({ date, weight, bodyFat, muscle, waist, height }, { today }) => {
    const parts = [
      ...named('体重 ', weight, 'kg'),
      ...named('体脂率 ', bodyFat, '%'),
      ...named('肌肉量 ', muscle, 'kg'),
      ...named('腰围 ', waist, 'cm'),
      ...named('身高 ', height, 'cm'),
    ];
    return `${textOf(date || today)} · ${parts.join(' · ') || '—'}`;
  },
};

/** One line on what an action will do. Fails for no action, whatever the model put into its fields. */
export function describeAction(action: ChatAction, context: PreviewContext): string {
  // `ownValue` keeps a type such as "constructor" from finding an inherited function. An unknown
  // type shows its raw JSON, so the user still sees what was proposed.
  return ownValue(PREVIEWS, action.type)?.(action, context) ?? JSON.stringify(action);
}
