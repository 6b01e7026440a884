/** What the page's side of this host and the main process say to each other. */

/** Name of the function through which a page reaches the main process; the preload takes it out of the page's hands. */
export const CALL = '__lorwenCall';
/** Name of the function through which the main process reaches a page. */
export const DELIVER = '__lorwenDeliver';

export type PageCall =
  | { kind: 'send'; channel: string; args: unknown[] }
  | { kind: 'invoke'; channel: string; args: unknown[] }
  | { kind: 'open-external'; address: string };
export type CallAnswer = { value?: unknown } | { error: string };
export type PageDelivery = { channel: string; args: unknown[] } | { refreshKeysLocked: boolean };
