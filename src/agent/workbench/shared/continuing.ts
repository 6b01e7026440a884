import type { Ms } from '../../../shell/store/shared/records';

const WORDS = ['继续', '恢复', '接着', '继续完成', 'go on', 'continue', 'resume', 'proceed'];

/** "继续", alone or with more behind a blank. */
export function isContinuation(text: string): boolean {
  const typed = text.trim().toLowerCase();
  return WORDS.some((word) => typed === word || /^\s/.test(typed.startsWith(word) ? typed.slice(word.length) : ''));
}

/** Whether nothing was asked for but to go on. */
export const isBareContinuation = (text: string): boolean => WORDS.includes(text.trim().toLowerCase());

/** "3 小时". */
export function agoText(time: Ms, now: Ms): string {
  const minutes = Math.max(0, Math.floor((now - time) / 60_000));
  if (minutes < 1) return '不到 1 分钟';
  if (minutes < 60) return `${minutes} 分钟`;
  const hours = Math.floor(minutes / 60);
  return hours < 24 ? `${hours} 小时` : `${Math.floor(hours / 24)} 天`;
}
