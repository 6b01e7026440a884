import { localDateStr } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { AiConfig, AiUserProfileMeta, UserData } from '../../../shell/store/shared/records';
import { callAPIStream } from '../../models/page/model-client';
import { isEndpointComplete } from '../../models/shared/endpoint';
import { DEFAULT_PERMISSIONS } from '../../models/shared/permissions';
import { isProfileDue, MAX_PROFILE, PROFILE_PROMPT, PROFILE_VERSION, readProfile } from '../shared/daily-profile';
import { dailyProfileSource, sourceHash } from '../shared/profile-source';
import { userFactLines, userRuleLines } from '../shared/user-facts';
import { UserRecords } from '../shared/user-records';

const storedMeta = (): AiUserProfileMeta => Store.load('aiUserProfileMeta') ?? {};

/** Replaces what Lorwen has understood about the user. */
export function updateUserProfile(text: string, meta: AiUserProfileMeta = { source: 'chat_memory' }): void {
  if (!text) return;
  const now = new Date();
  const updated = { lastUpdatedDate: localDateStr(now), profileVersion: PROFILE_VERSION, updatedAt: now.getTime() };
  void keep({ aiUserProfile: cutText(text, MAX_PROFILE), aiUserProfileMeta: { ...storedMeta(), ...updated, ...meta } });
}

let running = false;

/** Beside the first message of a day: the model writes the profile anew from the user's records. Never rejects. */
export async function maybeUpdateDailyUserProfile(config: AiConfig): Promise<boolean> {
  const now = new Date();
  if (running || !isEndpointComplete(config) || !isProfileDue(storedMeta(), now)) return false;
  running = true;
  try {
    return await writeProfile(config, now);
  } catch (error) {
    console.warn('[ai] 用户画像更新失败:', errorMessage(error));
    return false;
  } finally {
    running = false;
  }
}

async function writeProfile(config: AiConfig, now: Date): Promise<boolean> {
  const source = dailyProfileSource(new UserRecords(Store.load, now, config.permissions ?? DEFAULT_PERMISSIONS));
  if (!source) return false;
  const attempt = {
    lastAttemptDate: localDateStr(now),
    lastAttemptAt: now.getTime(),
    profileVersion: PROFILE_VERSION,
  };
  void Store.save('aiUserProfileMeta', { ...storedMeta(), ...attempt });

  const question = [{ role: 'user' as const, content: source }];
  const options = { temperature: 0.35, maxTokens: 4096, timeoutMs: 120_000 };
  const result = readProfile(await callAPIStream(config, question, PROFILE_PROMPT, () => {}, options));
  if ('refused' in result) {
    console.warn('[ai] 用户画像没有采用:', result.refused);
    return false;
  }
  const dataDate = localDateStr(now);
  updateUserProfile(result.profile, { source: 'daily_records', sourceHash: sourceHash(source), dataDate, ...attempt });
  return true;
}

export const buildUserFactLines = (userData: UserData): string[] => userFactLines(userData, Store.load);
export const buildUserRuleLines = (userData: UserData): string[] => userRuleLines(userData);
