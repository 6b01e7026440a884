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
function forNewDiaries(): DiaryDraft[] {
  const written = new Set(Store.load('diaries', []).map(({ id }) => id));
  return allDrafts().map((draft) =>
    draft.diaryId && !written.has(draft.diaryId) ? { ...draft, diaryId: null } : draft,
  );
}

/** Where a new diary has a draft of its own, that of a deleted one waits until it is saved. */
export function findDraft(place: DraftPlace): DiaryDraft | undefined {
  const own = draftAt(allDrafts(), place);
  if (own) return own;
  const offered = forNewDiaries();
  const draft = draftAt(offered, place);
  if (draft) drafts = allDrafts().with(offered.indexOf(draft), draft);
  return draft;
}

export const findUnfinished = (today: Day): DiaryDraft | undefined => unfinishedDraft(forNewDiaries(), today);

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
