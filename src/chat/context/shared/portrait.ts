import { trimmed } from '../../../base/data/shared/text';
import type { AiUserProfileMeta, DataArea } from '../../../shell/store/shared/records';
import { DEFAULT_PERMISSIONS } from '../../models/shared/permissions';
import type { UserRecords } from './user-records';

/** Tells whether a text is still the same. */
export function sourceHash(text: string): string {
  let hash = 0;
  for (let index = 0; index < text.length; index++) hash = (Math.imul(hash, 31) + text.charCodeAt(index)) | 0;
  return String(hash);
}

/** What a portrait of the user was written from. It holds for that very text: a phone may bring an older one back. */
export const originOf = (portrait: string, areas: readonly DataArea[]): AiUserProfileMeta => ({
  areas: [...areas],
  profileHash: sourceHash(portrait),
});

/** What Lorwen has understood about the user. "" when it may come from an area that she mustn't read. */
export function portraitOf(records: UserRecords): string {
  const portrait = trimmed(records.read('aiUserProfile'));
  const { areas, profileHash } = records.read('aiUserProfileMeta') ?? {};
  const isKnown = Array.isArray(areas) && profileHash === sourceHash(portrait);
  return (isKnown ? areas : ALL_AREAS).every((area) => records.allows(area)) ? portrait : '';
}

const ALL_AREAS: readonly DataArea[] = [...DEFAULT_PERMISSIONS, 'challenge', 'exercise', 'lifesim'];
