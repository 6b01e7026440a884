/*
 * Checks that a stored portrait is handed out just when the areas it was written from may be read.
 */
import { expect, test } from 'vitest';
import type { AiUserProfileMeta, DataArea } from '../../../shell/store/shared/records';
import { originOf, portraitOf } from './portrait';
import { type ReadStore, UserRecords } from './user-records';

const PORTRAIT = '一个心里装着很多想法的人';
/**
 * Has to cover all areas that `portraitOf` falls back on; if one is missing here, the last case
 * yields "".
 */
const ALL = 'diary tasks finance study stickynotes weather workspace challenge exercise lifesim'.split(
  ' ',
) as DataArea[];

// Where the origin is missing, or its hash belongs to another text, permission for all areas is
// needed, so diary and tasks alone don't suffice.
test.each<[string, AiUserProfileMeta | undefined, DataArea[], boolean]>([
  ['comes from what may be read', originOf(PORTRAIT, ['diary', 'tasks']), ['diary', 'tasks'], true],
  ['comes from an area that was switched off', originOf(PORTRAIT, ['diary', 'tasks']), ['tasks'], false],
  ['doesn’t say where it comes from', undefined, ['diary', 'tasks'], false],
  ['is another one, from a phone', originOf('新的画像', ['tasks']), ['diary', 'tasks'], false],
  ['may come from all, and all is on', undefined, ALL, true],
])('a portrait that %s goes along: %s', (_name, aiUserProfileMeta, areas, goes) => {
  const data: Record<string, unknown> = { aiUserProfile: PORTRAIT, aiUserProfileMeta };
  const records = new UserRecords(((key: string) => data[key]) as ReadStore, new Date(), areas);
  expect(portraitOf(records)).toBe(goes ? PORTRAIT : '');
});
