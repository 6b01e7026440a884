import { Store } from '../../../shell/store/page/store';
import type { Day, DiaryDraft } from '../../../shell/store/shared/records';
import { type DraftPlace, draftAt, unfinishedDraft, withDraft } from '../shared/drafts';

/** Held here too: after a failed write the Store goes back to the older drafts, and a typed text must not. */
let drafts: DiaryDraft[] | undefined;

const allDrafts = (): DiaryDraft[] => {
  drafts ??= Store.load('diaryDrafts', []);
  return drafts;
};

/** What was changed in a diary that has been deleted since is offered for a new one of its day. */
export function findDraft(place: DraftPlace): DiaryDraft | undefined {
  const written = new Set(Store.load('diaries', []).map(({ id }) => id));
  drafts = allDrafts().map((draft) =>
    draft.diaryId && !written.has(draft.diaryId) ? { ...draft, diaryId: null } : draft,
  );
  return draftAt(drafts, place);
}

export const findUnfinished = (today: Day): DiaryDraft | undefined => unfinishedDraft(allDrafts(), today);

/**
 * Resolves to false when the draft did not reach the disk. A blank text removes the draft.
 */
export async function keepDraft(
  place: DraftPlace,
  text: string,
  before: Pick<DiaryDraft, 'original' | 'ownText' | 'movedTo'> = {},
): Promise<boolean> {
  drafts = withDraft(allDrafts(), place, { text, ...before }, Date.now());
  return (await Store.save('diaryDrafts', drafts))?.ok === true;
}
