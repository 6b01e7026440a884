import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import type { MainContext } from '../../../shell/start/main/context';
import { DEFAULT_GUIDELINES } from './default-guidelines';

export const guidelinesFile = (userData: string): string => join(userData, 'LORWEN.md');

/** Gives a new user the agent's guidelines. Whatever stands there already is the user's. */
export function seedGuidelines({ userData, log }: Pick<MainContext, 'userData' | 'log'>): void {
  const path = guidelinesFile(userData);
  if (existsSync(path)) return;
  try {
    replaceFileSync(path, DEFAULT_GUIDELINES);
    log.info('[App] 已生成全局 LORWEN.md:', path);
  } catch (error) {
    log.warn('[App] 生成全局 LORWEN.md 失败:', errorMessage(error));
  }
}
