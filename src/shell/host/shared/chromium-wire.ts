/** What the page's side of this host and the main process say to each other, as JSON texts. */

/** Name of the function through which a page reaches the main process; the preload takes it out of the page's hands. */
export const CALL = '__lorwenCall';
/**
 * Name of the function through which the main process reaches a page. It takes a `PageDelivery`, or the parts of a long
 * answer, zipped and in Base64: the browser carries few megabytes in a second, and breaks off at a hundred.
 */
export const DELIVER = '__lorwenDeliver';
/** Name of the page's map of files whose path it asks for. */
export const FILES = '__lorwenFiles';
/** Where a list belongs that travelled by itself, under a number of its own: the field of a field of the answer. */
export interface ListPlace {
  number: number;
  path: [string, string];
}
/** The last part tells what it is: a list that an answer will name, or the answer to the question `id`. */
export type DeliverPart = 'more' | { list: number } | { id: number; lists: ListPlace[] };

export type PageCall =
  | { kind: 'invoke'; id: number; channel: string; args: unknown[] }
  /** Asks where the file lies that the page holds ready under this id in `FILES`. */
  | { kind: 'file-path'; id: number }
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'open-external'; address: string }
  | { kind: 'window-state'; focused: boolean; hidden: boolean };

export type PageAnswer = { kind: 'answer'; id: number; value?: unknown; error?: string; lists?: ListPlace[] };
export type PageDelivery =
  PageAnswer | { kind: 'event'; channel: string; args: unknown[] } | { kind: 'refresh-keys'; locked: boolean };
