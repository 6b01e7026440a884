import { addDays } from '../../../base/data/shared/dates';
import type { Day, DiaryDraft } from '../../../shell/store/shared/records';

const KEEP_DAYS = 30;

/** What an unsaved text is about: a new diary of a day, or the change of a written one. */
export interface DraftPlace {
  date: Day;
  diaryId: string | null;
}

/** A written diary may have moved to another day meanwhile. */
const isAt = (draft: DiaryDraft, { date, diaryId }: DraftPlace): boolean =>
  draft.diaryId === diaryId && (diaryId !== null || draft.date === date);

/** The newest, also when the diary has got a newer text since: what was typed is never given up for it. */
export const draftAt = (drafts: readonly DiaryDraft[], place: DraftPlace): DiaryDraft | undefined =>
  drafts.findLast((draft) => isAt(draft, place));

/** The new diary that was left unfinished last, on another day. */
export const unfinishedDraft = (drafts: readonly DiaryDraft[], today: Day): DiaryDraft | undefined =>
  drafts.findLast(({ diaryId, date }) => diaryId === null && date !== today);

/**
 * What the diary held when the draft of its change was begun. Drafts of earlier editions don't tell: theirs counts as
 * another text once the diary was changed after them.
 */
export function originalOf({ original, savedAt }: DiaryDraft, stored: string, changedAt = 0): string {
  return original ?? (changedAt > savedAt ? '' : stored);
}

/** Keeps an unsaved text; a blank one removes the draft. What nobody came back to for 30 days goes. */
export function withDraft(
  drafts: readonly DiaryDraft[],
  place: DraftPlace,
  written: Pick<DiaryDraft, 'text' | 'original' | 'ownText' | 'movedTo'>,
  now: number,
): DiaryDraft[] {
  const oldest = addDays(new Date(now), -KEEP_DAYS).getTime();
  const others = drafts.filter((draft) => !isAt(draft, place) && !(draft.savedAt < oldest));
  return written.text.trim() ? [...others, { ...place, ...written, savedAt: now }] : others;
}
