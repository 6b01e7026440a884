import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';

/** What a channel with `ok` answers after an error, and what a page takes for the answer when none came. */
export const notOk = (error: unknown) => ({ ok: false as const, error: inWords(errorMessage(error)) });

/** The same for a channel with `success`. */
export const notDone = (error: unknown) => ({ success: false as const, error: inWords(errorMessage(error)) });
