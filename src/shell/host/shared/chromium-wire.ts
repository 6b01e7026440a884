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
/**
 * The last part tells the id of its question. `path`: it is a list that belongs into the answer, in the field of a
 * field; these come before it.
 */
export type DeliverPart = 'more' | { id: number; path?: [string, string] };

export type PageCall =
  | { kind: 'invoke'; id: number; channel: string; args: unknown[] }
  /** Asks where the file lies that the page holds ready under this id in `FILES`. */
  | { kind: 'file-path'; id: number }
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'open-external'; address: string }
  | { kind: 'window-state'; focused: boolean; hidden: boolean };

export type PageAnswer = { kind: 'answer'; id: number; value?: unknown; error?: string };
export type PageDelivery =
  PageAnswer | { kind: 'event'; channel: string; args: unknown[] } | { kind: 'refresh-keys'; locked: boolean };
