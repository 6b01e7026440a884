/*
 * Makes one line of text from a history entry: the level reached, the new form, or what was done
 * with the pet and the line stored with it.
 */
import type { PetHistoryEntry } from '../../../shell/store/shared/records';
import { foodById } from './care';

const DONE = { pet: '抚摸', play: '玩耍', 'pomodoro-feast': '番茄大餐' };

export function historyLine(entry: PetHistoryEntry): string {
  if (entry.type === 'levelup') return `升级到 Lv.${entry.level}`;
  if (entry.type === 'stage') return `成长为「${entry.name}」形态`;
  // A food that foodById doesn't find falls back to the general word for feeding.
  const what = entry.sub === 'feed' ? (foodById(entry.food)?.name ?? '喂食') : DONE[entry.sub];
  return `${what} · ${entry.line}`;
}
