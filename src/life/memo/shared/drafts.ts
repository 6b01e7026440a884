import { addDays } from '../../../base/data/shared/dates';
import type { Day, DiaryDraft } from '../../../shell/store/shared/records';

const KEEP_DAYS = 30;

/** What an unsaved text is about: a new diary of a day, or the change of a written one. */
export interface DraftPlace {
  date: Day;
  diaryId: string | null;
}

const isAt = (draft: DiaryDraft, { date, diaryId }: DraftPlace): boolean =>
  draft.date === date && draft.diaryId === diaryId;

/**
 * Empty when there is none, or none typed after `changedAt`, when the diary itself got a newer text. A time ahead of the
 * clock, as a phone may give it, says nothing about that.
 */
export function draftText(drafts: readonly DiaryDraft[], place: DraftPlace, changedAt: number, now: number): string {
  const isNewer = ({ savedAt }: DiaryDraft): boolean => savedAt > changedAt || changedAt > now;
  return drafts.find((draft) => isAt(draft, place) && isNewer(draft))?.text ?? '';
}

/** Keeps an unsaved text; a blank one removes the draft. What nobody came back to for 30 days goes. */
export function withDraft(drafts: readonly DiaryDraft[], place: DraftPlace, text: string, now: number): DiaryDraft[] {
  const oldest = addDays(new Date(now), -KEEP_DAYS).getTime();
  const others = drafts.filter((draft) => !isAt(draft, place) && !(draft.savedAt < oldest));
  return text.trim() ? [...others, { ...place, text, savedAt: now }] : others;
}
