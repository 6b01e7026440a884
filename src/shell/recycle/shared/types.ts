import { dayText } from '../../../base/data/shared/day-names';
import type { TrashEntry } from '../../store/shared/records';

interface TrashType {
  name: string;
  icon: string;
}

/** How each type of record is shown; one of another edition goes by its bare type. */
const TYPES = new Map<string, TrashType>([
  ['diary', { name: '日记', icon: '#i-notebook-pen' }],
  ['task', { name: '任务', icon: '#i-list-checks' }],
  ['transaction', { name: '账单', icon: '#i-wallet' }],
  ['stickynote', { name: '便利贴', icon: '#i-sticky-note' }],
  ['stickyFolder', { name: '便利贴分组', icon: '#i-folder' }],
  ['goal', { name: '学习目标', icon: '#i-target' }],
  ['bodyStat', { name: '身体数据', icon: '#i-dumbbell' }],
  ['workmodeProject', { name: '思维链项目', icon: '#i-network' }],
  ['reflection', { name: '每日一省', icon: '#i-moon-star' }],
  ['mediaItem', { name: '书影音收藏', icon: '#i-clapperboard' }],
  ['knowledgeCard', { name: '知识卡', icon: '#i-library' }],
  ['memory', { name: '记忆', icon: '#i-brain' }],
  ['reflectionPoint', { name: '反省要点', icon: '#i-moon-star' }],
  ['planItem', { name: '训练计划', icon: '#i-dumbbell' }],
  ['category', { name: '记账分类', icon: '#i-wallet' }],
  ['challengeReset', { name: '挑战进度', icon: '#i-flag' }],
]);

export function trashType(type: string): TrashType {
  return TYPES.get(type) ?? { name: type, icon: '#i-file' };
}

/** They begin with their day, or end with it. */
const DATED = new Set<string>(['diary', 'transaction', 'bodyStat', 'reflection', 'reflectionPoint']);

/** What a record is known by, its day as people say it. "" without a label. */
export function labelOf({ type, label }: Pick<TrashEntry, 'type' | 'label'>): string {
  // Imported records may have a number for a title.
  const text = String(label ?? '');
  return DATED.has(type) ? text.replace(/\d{4}-\d\d-\d\d/, (day) => dayText(day)) : text;
}
