import { changesSince } from '../../../base/data/shared/objects';
import { byId, el } from '../../../base/dom/page/elements';
import { clearedWhen, type Field } from '../../../base/dom/page/fields';
import { forgetWords, holdsUnread } from '../../../base/dom/page/read-fields';
import { bringBack } from '../../recycle/page/trash';
import { keeping } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import type { LoadedKey } from '../../store/shared/keys';
import type { TrashEntry } from '../../store/shared/records';
import { Autosave } from './autosave';
import { Dialog } from './dialog';
import { askToDiscard } from './dialogs';
import { type Edits, editsOf, type Texts } from './edits';
import { findFormDraft, keepFormDraft } from './form-drafts';
import { textButton } from './text-button';
import { showToast } from './toast';

interface Parts<R extends object, V extends object> {
  /** The id of its `.modal`, or of the part of a page that holds all its fields. Names its drafts, too. */
  id: string;
  /** Where the records are stored: what changes there shows in the fields that nobody has touched. */
  keys: readonly LoadedKey[];
  find: (id: string) => R | undefined | null;
  /** How a record stands in the fields. Without one, how a new one begins. */
  show: (record: R | undefined) => V;
  /** All that the user can type or pick, as it stands there. */
  read: () => V;
  /** Puts values into their fields; the other fields stay. */
  write: (values: Partial<V>) => void;
  /** Texts of which both versions are kept when two have written them. Of all else, the user's counts. */
  texts?: Texts<V>;
  /** Gets the keyboard. */
  first?: () => HTMLElement;
  /** In the page: after a save it goes on with the same record, not with a new one. */
  stays?: boolean;
  /** For what the form says of a record besides; "" is a new one. */
  shown?: (id: string) => void;
  /** What the recycle bin calls such a record: one that is deleted while it is being changed comes back with the change. */
  type?: TrashEntry['type'];
}

export interface Edit<R, V> extends Edits<V> {
  /** "" for a new record. */
  id: string;
  /** As it is stored now. */
  record: R | undefined;
  /** All that it will hold of what the form shows. */
  values: V;
}

interface Filling<R, V> {
  id: string;
  /** As it was last seen: it may be deleted elsewhere. */
  record: R | undefined;
  /** What stood in the fields, and what the record held, when the user began to change them. */
  filled: V;
  seen: V;
}

export const JOINED = '这里在别处也改过，两份都留下了';
export const CAME_BACK = '它在别处已经被删掉了，你写的又存了回来';

/** The values of these fields, by their names, as `read` and `write` of a form. */
export function plainFields<Name extends string>(names: readonly Name[], fieldOf: (name: Name) => Field) {
  type Values = Record<Name, string>;
  return {
    read: (): Values => Object.fromEntries(names.map((name) => [name, fieldOf(name).value])) as Values,
    write(values: Partial<Values>): void {
      for (const name of names) if (values[name] !== undefined) fieldOf(name).value = values[name];
    },
  };
}

/**
 * A form for one record, in a dialog or in the page. It writes only what its user has changed, into the record as it is by
 * then. What is changed and not saved goes only when the user says so, and is there again after a restart.
 */
export class RecordForm<R extends object, V extends object> {
  readonly dialog: Dialog;
  private at: Filling<R, V> | undefined;
  /** What is being stored. In the page only until its fields are free for the next record. */
  private saving: Filling<R, V> | undefined;
  private stored = Promise.resolve(true);
  private readonly autosave = new Autosave(() => this.keepDraft());
  private readonly restored = el('p', { class: 'hint', role: 'status' }, '上次没存下的内容还在。');

  constructor(private readonly parts: Parts<R, V>) {
    this.dialog = new Dialog(parts.id, { holdsText: () => this.isChanged, onLoss: () => this.forget() });
    for (const key of parts.keys) Store.on(key, () => this.follow());
  }

  /** Whether something would be lost without the form. */
  get isChanged(): boolean {
    return this.at !== undefined && Object.keys(this.changes(this.at)).length > 0;
  }

  /** The record in it; "" for a new one. */
  get id(): string {
    return this.at?.id ?? '';
  }

  /** For a form in the page, at its start: what was typed before the last one is there again. */
  begin(id = ''): void {
    this.fill(id);
  }

  /**
   * Shows a record, or "" for a new one, which may begin with values of its `start`. False: there is none, or the user
   * stays with what the form holds.
   */
  async open(id: string, start?: Partial<V>): Promise<boolean> {
    if (id && !this.parts.find(id)) return false;
    if (this.isInUse && this.isChanged) {
      if (!(await askToDiscard())) return false;
      this.forget();
    }
    this.fill(id, start);
    const first = this.parts.first?.();
    if (this.isDialog) this.dialog.open(first);
    else first?.focus();
    return true;
  }

  /**
   * Saves what was changed, and closes the dialog or starts a new record. `store` writes it; false: it can't be, and the
   * user knows why. Where nothing was changed nothing is written, and the answer is null. `done` is asked once it is stored.
   */
  async save(store: (edit: Edit<R, V>) => unknown, done: string | (() => string)): Promise<boolean | null> {
    const { at, root } = this;
    const doneText = (): string => (typeof done === 'string' ? done : done());
    if (!at || this.saving === at || this.dialog.isLeaving || holdsUnread(root)) return false;
    // The form holds something new already: that follows once the disk has taken the last.
    if (this.saving) return (await this.stored) && this.at === at && this.save(store, done);
    const edit = this.edit(at);
    if (at.id && Object.keys(edit.changes).length === 0) {
      this.leave();
      // A dialog closes; here nothing else would answer the press.
      if (this.parts.stays && done) showToast(doneText(), 'success');
      return null;
    }
    if (edit.isJoined && !this.hasRoomFor(at, edit)) return false;
    this.saving = at;
    this.stored = this.write(at, edit, store).finally(() => {
      if (this.saving === at) this.saving = undefined;
    });
    if (!(await this.stored)) {
      this.autosave.soon();
      return false;
    }
    if (this.at === at) this.forget();
    const isBack = at.id !== '' && !edit.record;
    const notice = edit.isJoined ? JOINED : isBack ? CAME_BACK : doneText();
    if (notice) showToast(notice, 'success');
    return true;
  }

  /** The user has deleted a record. What stands in a form of the page can be added as a new one. */
  letGo(id: string): void {
    if (this.at?.id !== id) return;
    keepFormDraft(this.parts.id, id);
    const empty = this.parts.show(undefined);
    this.at = { id: '', record: undefined, filled: empty, seen: empty };
    this.parts.shown?.('');
  }

  /** Closes the dialog while its record is being deleted. */
  async closeWhenDeleted(deleted: Promise<boolean>): Promise<boolean> {
    if (!(await this.dialog.closeWhen(deleted))) return false;
    this.forget();
    return true;
  }

  /** What was changed may go. */
  forget(): void {
    if (!this.at) return;
    this.autosave.cancel();
    keepFormDraft(this.parts.id, this.at.id);
    this.at.filled = this.parts.read();
  }

  private get root(): HTMLElement {
    return byId(this.parts.id)!;
  }

  private get isDialog(): boolean {
    return this.root.matches('.modal');
  }

  private get isInUse(): boolean {
    return !this.isDialog || (this.dialog.isOpen && !this.dialog.isLeaving);
  }

  private changes({ filled }: Filling<R, V>): Partial<V> {
    return changesSince(filled, this.parts.read());
  }

  /** Without a word of the form that was left: that has become a draft. */
  private fill(id: string, start?: Partial<V>): void {
    const { parts, autosave } = this;
    autosave.flush();
    forgetWords(this.root);
    const record = (id && parts.find(id)) || undefined;
    const seen = { ...parts.show(record), ...start };
    parts.write(seen);
    if (!this.at) this.bind();
    const draft = start ? undefined : findFormDraft(parts.id, id);
    this.at = { id, record, filled: parts.read(), seen: { ...seen, ...draft?.seen } };
    if (draft) this.restore(draft.typed as Partial<V>);
    this.restored.hidden = !draft;
    parts.shown?.(id);
  }

  /** As if it were typed anew: half of it may not have been read yet. */
  private restore(typed: Partial<V>): void {
    this.parts.write(typed);
    for (const field of this.root.querySelectorAll('input')) field.dispatchEvent(new Event('input', { bubbles: true }));
  }

  private startOver(): void {
    this.forget();
    this.fill(this.id);
  }

  private bind(): void {
    for (const type of ['input', 'change', 'click']) this.root.addEventListener(type, () => this.autosave.soon());
    this.restored.append(textButton('不要了', () => this.startOver(), 'btn-quiet'));
    if (this.isDialog) this.root.querySelector('.modal-actions')?.before(this.restored);
  }

  private leave(): void {
    if (this.isDialog) this.dialog.close();
    else this.fill(this.next);
  }

  private get next(): string {
    return this.parts.stays ? this.id : '';
  }

  private edit(at: Filling<R, V>): Edit<R, V> {
    const record = (at.id && this.parts.find(at.id)) || undefined;
    const typed = this.parts.read();
    const now = at.id ? this.parts.show(record ?? at.record) : typed;
    const edits = editsOf(at, typed, now, at.id ? this.parts.texts : {});
    return { ...edits, id: at.id, record, values: { ...now, ...edits.changes } };
  }

  /** Shows both versions of a text that two have written. Where they are too long together, the user decides. */
  private hasRoomFor(at: Filling<R, V>, { changes, record }: Edit<R, V>): boolean {
    this.parts.write(changes);
    at.seen = this.parts.show(record);
    const fields = [...this.root.querySelectorAll<HTMLInputElement | HTMLTextAreaElement>('input, textarea')];
    const full = fields.find(({ value, maxLength }) => maxLength > 0 && value.length > maxLength);
    if (!full) return true;
    full.focus();
    showToast('这里在别处也改过，两份都放在这儿了。太长了存不下，删短一点再保存', 'warning', 8000);
    return false;
  }

  private async write(at: Filling<R, V>, edit: Edit<R, V>, store: (edit: Edit<R, V>) => unknown): Promise<boolean> {
    const { type } = this.parts;
    const { answer, kept } = keeping(() => {
      if (!at.id || edit.record) return store(edit);
      if (type) bringBack(type, at.record!);
      return store({ ...edit, id: type ? at.id : '', record: at.record });
    });
    if ((await answer) === false) return false;
    if (this.isDialog) return this.dialog.closeWhen(kept);
    const fields = [...this.root.querySelectorAll<Field>('input, textarea, select')];
    const startNext = (): void => {
      keepFormDraft(this.parts.id, at.id);
      this.fill(this.next);
      if (!this.parts.stays) this.saving = undefined;
      this.parts.first?.().focus();
    };
    const isStored = await clearedWhen(kept, fields, startNext);
    if (!isStored) {
      this.at = at;
      this.parts.shown?.(at.id);
    }
    return isStored;
  }

  private keepDraft(): void {
    const { at } = this;
    if (!at || this.saving) return;
    const typed = this.changes(at);
    const names = Object.keys(typed);
    const seen = Object.fromEntries(names.map((name) => [name, at.seen[name as keyof V]]));
    keepFormDraft(this.parts.id, at.id, names.length > 0 ? { typed, seen } : undefined);
  }

  /** What nobody has touched shows what others make of it, and the day. */
  follow(): void {
    const { at, parts } = this;
    if (!at || this.saving || !this.isInUse) return;
    const record = (at.id && parts.find(at.id)) || undefined;
    if (at.id && !record) return;
    at.record = record;
    const touched = this.changes(at);
    const news = Object.entries(changesSince(at.seen, parts.show(record))).filter(([name]) => !(name in touched));
    if (news.length === 0) return;
    const fresh = Object.fromEntries(news) as Partial<V>;
    parts.write(fresh);
    const shown = parts.read();
    at.seen = { ...at.seen, ...fresh };
    for (const name of Object.keys(fresh) as (keyof V)[]) at.filled = { ...at.filled, [name]: shown[name] };
  }
}
