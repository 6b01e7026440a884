/*
 * Carries out daily check-ins, check-ins to a running challenge and mood records. Plain check-ins
 * and moods are kept by day in the store, so repeating one changes that day's entry instead of
 * adding a second. Challenge items go through the challenge modules, which must have an active
 * challenge with a known definition.
 */
import { localDateStr } from '../../../../base/data/shared/dates';
import { isRecord } from '../../../../base/data/shared/objects';
import { followUp, modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import { moodKeyOf } from '../../shared/actions';
import { dayOf, Refusal } from '../../shared/fields';
import type { HandlersOf } from './handler';

const MAX_ITEMS = 5;

export const checkInHandlers: HandlersOf<'check_in' | 'check_in_challenge' | 'record_mood'> = {
  check_in({ date }) {
    const day = dayOf(date, localDateStr());
    const days = Store.load('checkInData');
    // Keeps a truthy value already stored for the day and writes `true` only where there is none,
    // so checking in twice loses nothing.
    void Store.save('checkInData', { ...days, [day]: days?.[day] || true });
  },
  check_in_challenge({ date, tasks }) {
    const { ChallengeStore, ChallengeDefinitions, ChallengeModule } = modules;
    const challenge = ChallengeStore?.getActiveInstance();
    const definition = challenge && ChallengeDefinitions?.getChallengeDef(challenge.definitionId);
    if (!ChallengeStore || !definition) throw new Refusal('没有正在进行的挑战');
    // An explicit date is accepted only if it comes out as today.
    if (dayOf(date, localDateStr()) !== localDateStr()) throw new Refusal('挑战只能打今天的卡');
    if (!Array.isArray(tasks) || tasks.length === 0 || tasks.length > MAX_ITEMS)
      throw new Refusal(`一次能打 1 到 ${MAX_ITEMS} 项`);

    // Items are recorded one by one, and a later failure doesn't take back earlier ones. With
    // three tasks of which the second is unknown, the first stays recorded and the message says
    // so; the third isn't reached.
    for (const [index, named] of tasks.entries()) {
      // Either the id or the exact name is enough. An entry that isn't a record matches no item
      // and is refused like an unknown one.
      const item = definition.items.find(
        ({ id, name }) => isRecord(named) && (id === named.taskId || name === named.taskName),
      );
      if (!item) throw new Refusal(`挑战里没有第 ${index + 1} 项${index > 0 ? '，只打上了前面的' : ''}`);
      ChallengeStore.recordItemEvent(challenge.id, item.id, 'complete', 'ai');
    }
    ChallengeStore.checkAchievements(challenge.id);
    followUp(() => ChallengeModule?.renderDetail(challenge.id));
  },
  record_mood({ date, mood }) {
    const key = moodKeyOf(mood);
    if (!key) throw new Refusal('没听懂这是什么心情');
    const day = dayOf(date, localDateStr());
    const now = Date.now();
    const records = Store.load('moodRecords') ?? [];
    const earlier = records.find((record) => record.date === day);
    // The day's record is replaced in its place and keeps its `createdAt`; only the mood and
    // `updatedAt` change. A day without a record gets a new one at the end.
    void Store.save(
      'moodRecords',
      earlier
        ? records.map((record) => (record === earlier ? { ...record, mood: key, updatedAt: now } : record))
        : [...records, { date: day, mood: key, createdAt: now, updatedAt: now }],
    );
    void Store.save('currentMood', key);
  },
};
