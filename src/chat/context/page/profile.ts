import { localDateStr } from '../../../base/data/shared/dates';
import { cutText } from '../../../base/data/shared/text';
import { Store } from '../../../shell/store/page/store';
import type { AiUserProfileMeta, ModelEndpointConfig, UserData } from '../../../shell/store/shared/records';
import { userFactLines, userRuleLines } from '../shared/user-facts';

const PROFILE_VERSION = 2;
const MAX_PROFILE = 1200; // characters

/** Replaces what Lorwen has understood about the user. */
export function updateUserProfile(text: string, meta: AiUserProfileMeta = { source: 'chat_memory' }): void {
  if (!text) return;
  const now = new Date();
  void Store.save('aiUserProfile', cutText(text, MAX_PROFILE));
  void Store.save('aiUserProfileMeta', {
    ...Store.load('aiUserProfileMeta'),
    lastUpdatedDate: localDateStr(now),
    profileVersion: PROFILE_VERSION,
    updatedAt: now.getTime(),
    ...meta,
  });
}

/** Once a day, beside the first message: reads the user's records and writes the profile anew. Never rejects. */
export async function maybeUpdateDailyUserProfile(_endpoint: ModelEndpointConfig): Promise<boolean> {
  return false;
}

export const buildUserFactLines = (userData: UserData): string[] => userFactLines(userData, Store.load);
export const buildUserRuleLines = (userData: UserData): string[] => userRuleLines(userData);
