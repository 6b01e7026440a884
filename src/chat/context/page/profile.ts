/*
 * Has the model rewrite the user's profile at most once at a time, from the records that the
 * permissions allow. The update checks whether a profile is due, notes the attempt in the stored
 * meta, asks the model, and stores the profile together with its new meta. That noted meta also
 * serves as a marker: if it has changed by the time the answer comes, somebody else has written or
 * cleared the profile and the answer is dropped. An abort from outside ends the run and takes the
 * note back.
 */
import { localDateStr } from '../../../base/data/shared/dates';
import { errorMessage } from '../../../base/data/shared/objects';
import { cutText } from '../../../base/data/shared/text';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { isSame } from '../../../shell/store/shared/changes';
import type { AiConfig, AiUserProfileMeta, DataArea, UserData } from '../../../shell/store/shared/records';
import { callAPIStream } from '../../models/page/model-client';
import { isEndpointComplete } from '../../models/shared/endpoint';
import { DEFAULT_PERMISSIONS } from '../../models/shared/permissions';
import { isProfileDue, MAX_PROFILE, PROFILE_PROMPT, PROFILE_VERSION, readProfile } from '../shared/daily-profile';
import { originOf, portraitOf, sourceHash } from '../shared/portrait';
import { dailyProfileSource } from '../shared/profile-source';
import { userFactLines, userRuleLines } from '../shared/user-facts';
import { UserRecords } from '../shared/user-records';

const storedMeta = (): AiUserProfileMeta => Store.load('aiUserProfileMeta') ?? {};
const allowedBy = ({ permissions }: Partial<AiConfig>): readonly DataArea[] => permissions ?? DEFAULT_PERMISSIONS;

/**
 * Set while a run is underway: it keeps a second one from starting and is the handle by which
 * postponeProfile ends the first.
 */
let running: AbortController | null = null;

/** Some plans take one request at a time, and the user's is first: the profile is written behind the next reply. */
export const postponeProfile = (): void => running?.abort();

/** Behind the first reply of a day: the model writes the profile anew from the user's records. Never rejects. */
export async function maybeUpdateDailyUserProfile(config: AiConfig): Promise<boolean> {
  const now = new Date();
  const records = new UserRecords(Store.load, now, allowedBy(config));
  // No profile at all counts as usable, so one that the user cleared today isn't written again
  // before tomorrow. A stored one that portraitOf withholds doesn't, and is replaced the same day.
  const isUsable = portraitOf(records) !== '' || !Store.load('aiUserProfile');
  // Nothing is awaited between this check and setting `running`, so two calls can't both get
  // through.
  if (running || !isEndpointComplete(config) || !isProfileDue(storedMeta(), now, isUsable)) return false;
  const controller = new AbortController();
  running = controller;
  try {
    return await writeProfile(config, records, controller);
  } catch (error) {
    // An abort is wanted and ends quietly; other errors are logged.
    if (!controller.signal.aborted) console.warn('[ai] 用户画像更新失败:', errorMessage(error));
    return false;
  } finally {
    running = null;
  }
}

async function writeProfile(config: AiConfig, records: UserRecords, controller: AbortController): Promise<boolean> {
  const { now } = records;
  const source = dailyProfileSource(records);
  // Returns before the attempt is noted, so having no records to write from starts no pause.
  if (!source) return false;
  const attempt = {
    lastAttemptDate: localDateStr(now),
    lastAttemptAt: now.getTime(),
    profileVersion: PROFILE_VERSION,
  };
  const before = storedMeta();
  const underway = { ...before, ...attempt };
  // Meanwhile the user may clear what it is made of, or a phone bring another one.
  const isWanted = (): boolean => isSame(storedMeta(), underway);
  // Saved before the call, so that a failure counts as an attempt and the six-hour pause applies.
  void Store.save('aiUserProfileMeta', underway);
  // After an abort the attempt is forgotten and the next reply may try again, but only while the
  // stored meta is still the one from this run.
  controller.signal.addEventListener('abort', () => isWanted() && void Store.save('aiUserProfileMeta', before));

  const question = [{ role: 'user' as const, content: source }];
  const options = { temperature: 0.35, maxTokens: 4096, timeoutMs: 120_000, controller };
  const result = readProfile(await callAPIStream(config, question, PROFILE_PROMPT, () => {}, options));
  // Has to follow the await directly, before the answer is used or anything is stored.
  if (!isWanted()) return false;
  if ('refused' in result) {
    console.warn('[ai] 用户画像没有采用:', result.refused);
    return false;
  }
  const aiUserProfile = cutText(result.profile, MAX_PROFILE).trim();
  // `dataDate` is the day on which the records were read, `lastUpdatedDate` the day on which the
  // answer came: for a run from 23:59 to 00:01 they differ.
  const aiUserProfileMeta = {
    ...underway,
    ...originOf(aiUserProfile, allowedBy(config)),
    source: 'daily_records' as const,
    sourceHash: sourceHash(source),
    dataDate: localDateStr(now),
    lastUpdatedDate: localDateStr(),
    updatedAt: Date.now(),
  };
  // Both go in one call, so the profile and its meta stay together. It isn't awaited: true means
  // handed over for saving.
  void keep({ aiUserProfile, aiUserProfileMeta });
  return true;
}

export const buildUserFactLines = (userData: UserData): string[] => userFactLines(userData, Store.load);
export const buildUserRuleLines = (userData: UserData): string[] => userRuleLines(userData);
