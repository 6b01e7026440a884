import { localDateStr, MINUTE_MS, tsToLocalDate } from '../../../base/data/shared/dates';
import { isPetDiary } from '../../../life/memo/shared/diaries';
import { keep } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import { inKeyOrder } from '../../../shell/store/shared/order';
import type { Day, DiaryRecord } from '../../../shell/store/shared/records';
import { type DayStats, petDiary, REMEMBERED_QUIET_DAYS } from '../shared/diary';
import type { Pet } from '../shared/record';
import { currentPet } from './pet';

const FROM_HOUR = 21;
/** The evening of the last try: where the disk didn't take the entry, the next start tries again. */
let triedOn: Day | undefined;

function statsOf(pet: Pet, diaries: readonly DiaryRecord[], today: Day): DayStats {
  const interactions = pet.history.flatMap((entry) =>
    entry.type === 'interact' && tsToLocalDate(Date.parse(entry.ts)) === today ? [entry.sub] : [],
  );
  const feasts = interactions.filter((sub) => sub === 'pomodoro-feast').length;
  const byUser = (diary: DiaryRecord): boolean =>
    !isPetDiary(diary) && !diary.ai && !String(diary.id).startsWith('aidiary_');
  const earned = pet.coinLog.filter(({ t }) => tsToLocalDate(t) === today).reduce((sum, { delta }) => sum + delta, 0);
  return {
    pomodoros: feasts,
    diaries: diaries.filter((diary) => diary.date === today && byUser(diary)).length,
    txns: Store.load('transactions', []).filter(({ date }) => date === today).length,
    interactions: interactions.length - feasts,
    coins: Math.max(0, earned),
  };
}

/**
 * The pet's own entry for today, written in the evening. Never in the place of a list that was lost:
 * with one entry in it, the next sync would take all others for deleted.
 */
function writePetDiary(now = new Date()): void {
  const pet = currentPet();
  const today = localDateStr(now);
  if (!pet || now.getHours() < FROM_HOUR || [pet.petDiaryLastDate, triedOn].includes(today)) return;
  const isLost = !Store.load('diaries') && Store.load('backupMemory')?.lost.diaries;
  if (isLost || Store.getLoadCorruptKeys().includes('diaries')) return;
  const diaries = Store.load('diaries', []);
  if (diaries.some((diary) => diary.date === today && isPetDiary(diary))) return;
  const recent = pet.petDiaryRecentQuiet;
  const { content, quiet } = petDiary(statsOf(pet, diaries, today), today, recent);
  const timestamp = now.getTime();
  triedOn = today;
  const entry: DiaryRecord = { id: `petdiary_${timestamp}`, date: today, content, timestamp, pet: true };
  void keep({
    diaries: inKeyOrder('diaries', [entry, ...diaries]),
    petState: {
      ...pet,
      petDiaryLastDate: today,
      petDiaryRecentQuiet: quiet === null ? recent : [quiet, ...recent].slice(0, REMEMBERED_QUIET_DAYS),
    },
  });
}

/** Also for whoever never quits. */
export function followEvenings(): void {
  setInterval(writePetDiary, MINUTE_MS);
  writePetDiary();
}
