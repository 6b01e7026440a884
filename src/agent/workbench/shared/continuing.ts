const WORDS = ['继续', '恢复', '接着', '继续完成', 'go on', 'continue', 'resume', 'proceed'];

/** "继续", alone or with more behind a blank. */
export function isContinuation(text: string): boolean {
  const typed = text.trim().toLowerCase();
  return WORDS.some((word) => typed === word || /^\s/.test(typed.startsWith(word) ? typed.slice(word.length) : ''));
}

/** Whether nothing was asked for but to go on. */
export const isBareContinuation = (text: string): boolean => WORDS.includes(text.trim().toLowerCase());
