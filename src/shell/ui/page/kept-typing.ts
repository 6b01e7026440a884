import type { FormDraft } from '../../store/shared/records';
import { Autosave } from './autosave';
import { findFormDraft, keepFormDraft } from './form-drafts';

/**
 * What is being typed where no record is changed, such as an answer: it is there again after a restart. `soon` at each
 * change, and when it has been sent off or given up. `name`: no two share it.
 */
export class KeptTyping<T extends FormDraft['typed']> extends Autosave {
  constructor(
    private readonly name: string,
    /** Nothing when there is none. */
    read: () => T | undefined,
  ) {
    super(() => {
      const typed = read();
      keepFormDraft(name, '', typed && { typed, seen: {} });
    });
  }

  get last(): T | undefined {
    this.flush();
    return findFormDraft(this.name, '')?.typed as T | undefined;
  }
}
