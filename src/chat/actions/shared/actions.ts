import type { MoodKey } from '../../../shell/store/shared/records';

/** A write that a reply proposes. The fields depend on the type and come from a model: read them with care. */
export interface ChatAction {
  type: string;
  [field: string]: unknown;
}

/** What the chat can do in the user's tools, and how the confirm card names it. */
export const ACTION_LABELS = {
  add_transaction: '记账',
  add_task: '新建任务',
  add_diary: '写日记',
  add_goal: '新建学习目标',
  update_study: '学习进度',
  move_sticky: '移动便利贴',
  add_sticky: '新建便利贴',
  edit_sticky: '编辑便利贴',
  add_sticky_folder: '新建便利贴分组',
  complete_task: '完成任务',
  delete_task: '删除任务',
  batch_move_tasks: '批量任务操作',
  check_in: '打卡',
  check_in_challenge: '挑战打卡',
  record_mood: '记录心情',
  set_mbti: '设置 MBTI',
  set_nickname: '设置昵称',
  set_user_profile: '更新个人资料',
  set_budget: '设置预算',
  delete_transaction: '删除账单',
  update_transaction: '修改账单',
  delete_diary: '删除日记',
  update_diary: '修改日记',
  delete_goal: '删除学习目标',
  delete_sticky: '删除便利贴',
  rename_sticky_folder: '重命名便利贴分组',
  delete_sticky_folder: '删除便利贴分组',
  save_memory: '保存记忆',
  invoke_agent: '调用 Agent',
  update_custom_persona: '更新自定义人格',
  add_body_record: '记录身体数据',
} as const;

export type ActionType = keyof typeof ACTION_LABELS;

/** Each mood's key and the words that people and models use for it. */
const MOOD_WORDS: Record<MoodKey, string[]> = {
  happy: ['开心', '快乐'],
  sad: ['悲伤', '难过', '伤心'],
  angry: ['愤怒', '生气', '恼火'],
  fear: ['恐惧', '害怕', '担心'],
  surprised: ['惊讶', '意外', '吃惊'],
  disgusted: ['厌恶', '反感', '嫌弃'],
  anxious: ['焦虑', '紧张'],
  lonely: ['孤独', '寂寞'],
  jealous: ['嫉妒', '羡慕'],
  guilty: ['愧疚', '内疚'],
  expectant: ['期待', '期盼'],
  calm: ['平静', '安宁', '放松'],
  bored: ['无聊', '乏味'],
  confused: ['困惑', '迷茫', '犹豫'],
  positive: ['积极', '积极心境'],
  negative: ['消极', '消极心境'],
  love: ['爱', '喜爱'],
  grateful: ['感恩', '感谢'],
  ashamed: ['羞耻', '羞愧', '尴尬'],
};

const MOOD_KEYS = new Map(
  (Object.entries(MOOD_WORDS) as [MoodKey, string[]][]).flatMap(([key, words]) =>
    [key, ...words].map((word) => [word, key] as const),
  ),
);

/** What people call it. */
export const moodName = (key: MoodKey): string => MOOD_WORDS[key][0]!;

/** The mood of a key or a Chinese word; null for anything else. */
export function moodKeyOf(word: unknown): MoodKey | null {
  return MOOD_KEYS.get(word as string) ?? null;
}
