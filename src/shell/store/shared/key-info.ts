import type { Parts } from './changes';
import type { Form, FormOf } from './forms';

/**
 * What of a value is encrypted at rest: the text that it is, the elements of a list as a whole, or fields of the record or
 * of the list's records. "json" is a field that isn't a text.
 */
type Secret = 'text' | 'items' | { readonly [field: string]: boolean | 'json' };

export interface KeyInfo {
  /** Place among the keys taken over from the page-local storage of earlier editions. New keys never need it. */
  migrated?: number;
  /** Place among the keys that exports, backups, restore and clearing cover: the next free number. false: none of them does. */
  exported?: number | false;
  /** The API key inside is left out of exports unless the user asks for it. */
  blankedInExports?: true;
  /** Place among the keys synced with the phone, merged record by record or as one value: the next free number. */
  synced?: readonly [place: number, merge: 'records' | 'value'];
  secret?: Secret;
  /** The list stands newest first by these fields: whoever adds or merges records puts it through `inKeyOrder`. */
  newestBy?: readonly string[];
  /** The same, oldest first. */
  oldestBy?: readonly string[];
  /** What a value must have to reach the features. What doesn't stays in the file, in backups and in exports. */
  form?: Form;
  /**
   * What changes apart, where it isn't the elements of a list by their `id`, or the fields of a record. A record that the
   * phone has as one value is merged with the phone's field by field only where it says so: `{}`.
   */
  parts?: Parts;
  /** Not among what a page gets at its start. */
  onDemand?: true;
  /** A list that no first picture needs: a page asks for it right after its start, and until it comes takes it for empty. */
  late?: true;
  /**
   * Who writes it of its own accord. main: the main process, pages only in import, restore and clearing. shared: both.
   * locked: never a page. Absent: the user, whose data are there once such a key has a file.
   */
  writer?: 'main' | 'shared' | 'locked';
}

declare const valueType: unique symbol;
export interface TypedKeyInfo<T> extends KeyInfo {
  readonly [valueType]?: T;
}
type TextField<T> = T extends readonly (infer Element)[]
  ? TextField<Element>
  : { [Name in keyof T]-?: string extends T[Name] ? Name : never }[keyof T];
/** Where some fields are encrypted, each text says whether it is: a new one can't be forgotten. */
type SecretOf<T> =
  'text' | 'items' | ({ readonly [Name in TextField<T>]: boolean } & { readonly [field: string]: boolean | 'json' });
type InfoFor<T> = Omit<KeyInfo, 'form' | 'secret'> & { form?: FormOf<T>; secret?: SecretOf<T> };
/** Whoever adds a key decides whether backups hold it. */
type DecidedInfo<T> = InfoFor<T> & { exported: number | false };

export function key<T>(info: DecidedInfo<T>): TypedKeyInfo<T> {
  return info as KeyInfo;
}

/** A key that pages don't need at their start: they read it with `Store.read`. */
export function keyOnDemand<T>(info: DecidedInfo<T>): TypedKeyInfo<T> & { readonly onDemand: true } {
  return { ...(info as KeyInfo), onDemand: true };
}

/** Such a key of each conversation. Which of them exports cover, `userDataKeys` says. */
export function sessionKey<T>(info: Omit<InfoFor<T>, 'exported'>): TypedKeyInfo<T> & { readonly onDemand: true } {
  return { ...(info as KeyInfo), onDemand: true };
}
