import { DAY_MS } from '../../../base/data/shared/dates';
import { Store } from '../../store/page/store';
import type { FormDraft } from '../../store/shared/records';

const KEPT_MS = 30 * DAY_MS;

const drafts = (): FormDraft[] => Store.load('formDrafts', []);
const isOf = (draft: FormDraft, form: string, id: string): boolean => draft.form === form && draft.id === id;

/** What was changed in a form and not saved, also before the last restart. */
export const findFormDraft = (form: string, id: string): FormDraft | undefined =>
  drafts().find((draft) => isOf(draft, form, id));

/** Without `typed` nothing is left of it. */
export function keepFormDraft(form: string, id: string, typed?: Pick<FormDraft, 'typed' | 'seen'>): void {
  const old = findFormDraft(form, id);
  if (!old && !typed) return;
  const now = Date.now();
  const others = drafts().filter((draft) => draft !== old && now - draft.savedAt < KEPT_MS);
  void Store.save('formDrafts', typed ? [...others, { form, id, ...typed, savedAt: now }] : others);
}
