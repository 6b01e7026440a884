import { Store } from '../../../shell/store/page/store';
import type { DiaryDraft } from '../../../shell/store/shared/records';
import { type DraftPlace, draftText, withDraft } from '../shared/drafts';

/** Held here too: after a failed write the Store goes back to the older drafts, and a typed text must not. */
let drafts: DiaryDraft[] | undefined;

const allDrafts = (): DiaryDraft[] => {
  drafts ??= Store.load('diaryDrafts', []);
  return drafts;
};

export function findDraft(place: DraftPlace, changedAt: number): string {
  return draftText(allDrafts(), place, changedAt, Date.now());
}

/** Resolves to false when the draft did not reach the disk. A blank text removes the draft. */
export async function keepDraft(place: DraftPlace, text: string): Promise<boolean> {
  drafts = withDraft(allDrafts(), place, text, Date.now());
  return (await Store.save('diaryDrafts', drafts))?.ok === true;
}
