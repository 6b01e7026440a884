/*
 * Finds the user's global LORWEN.md and writes it when it is missing or when `renewed` gives
 * another text for it. A failure is only logged, so the caller goes on without the file.
 */
import { existsSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import type { MainContext } from '../../../shell/start/main/context';
import { DEFAULT_GUIDELINES, renewed } from '../../loop/main/default-guidelines';

export const guidelinesFile = (userData: string): string => join(userData, 'LORWEN.md');

/** Gives a new user the agent's guidelines. Whatever the user has written there stays. */
export function seedGuidelines({ userData, log }: Pick<MainContext, 'userData' | 'log'>): void {
  const path = guidelinesFile(userData);
  try {
    // Null stands for a missing file alone; an empty one goes through `renewed` like any other
    // text.
    const text = existsSync(path) ? readFileSync(path, 'utf8') : null;
    const now = text === null ? DEFAULT_GUIDELINES : renewed(text);
    if (now === text) return;
    replaceFileSync(path, now);
    log.info('[App] 已生成全局 LORWEN.md:', path);
  } catch (error) {
    log.warn('[App] 生成全局 LORWEN.md 失败:', errorMessage(error));
  }
}
