/** The three channels of the shell that carry all of ours. */
export const SEND_CHANNEL = 'lorwen-send';
export const INVOKE_CHANNEL = 'lorwen-invoke';
export const EVENT_CHANNEL = 'lorwen-event';
