import type { Parts } from './changes';
import type { Form, FormOf } from './forms';

/** Which part of a value is encrypted at rest. */
export type SecretForm = 'string' | `field:${string}` | `arrayField:${string}` | 'arrayItem' | `objectField:${string}`;

export interface KeyInfo {
  /** Place among the keys taken over from the page-local storage of earlier editions. */
  migrated?: number;
  /** Place among the keys that exports, backups, restore and clearing cover. */
  exported?: number;
  /** The API key inside is left out of exports unless the user asks for it. */
  blankedInExports?: true;
  /** Place among the keys synced with the phone, merged record by record or as one value. */
  synced?: readonly [place: number, merge: 'records' | 'value'];
  secret?: readonly SecretForm[];
  /** The list stands newest first by these fields: whoever adds or merges records puts it through `inKeyOrder`. */
  newestBy?: readonly string[];
  /** The same, oldest first. */
  oldestBy?: readonly string[];
  /** What a value must have to reach the features. What doesn't stays in the file, in backups and in exports. */
  form?: Form;
  /** What changes apart, where it isn't the elements of a list by their `id`, or the fields of a record. */
  parts?: Parts;
  /** Not among what a page gets at its start. */
  onDemand?: true;
  /** A list that no first picture needs: a page asks for it right after its start, and until it comes takes it for empty. */
  late?: true;
  /** main: written by the main process, by pages only in import, restore and clearing. locked: never by pages. */
  writer?: 'main' | 'shared' | 'locked';
}

declare const valueType: unique symbol;
export interface TypedKeyInfo<T> extends KeyInfo {
  readonly [valueType]?: T;
}
type InfoFor<T> = Omit<KeyInfo, 'form'> & { form?: FormOf<T> };

export function key<T>(info: InfoFor<T> = {}): TypedKeyInfo<T> {
  return info as KeyInfo;
}

/** A key that pages don't need at their start: they read it with `Store.read`. */
export function keyOnDemand<T>(info: InfoFor<T> = {}): TypedKeyInfo<T> & { readonly onDemand: true } {
  return { ...(info as KeyInfo), onDemand: true };
}
