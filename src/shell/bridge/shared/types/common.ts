/** The windows that the application has. */
export type WindowName = 'main' | 'float';
export type Ok<T = unknown, F = unknown> = ({ ok: true } & T) | ({ ok: false; error: string } & F);
export type Success<T = unknown, F = unknown> = ({ success: true } & T) | ({ success: false; error: string } & F);
export type Guarded<T> = T | { error: string }; // "security-center-not-ready", or the message of an exception
