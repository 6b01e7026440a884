import { Listeners } from '../../../base/data/shared/listeners';
import type { JsonRecord } from '../../../base/data/shared/objects';

/** Hears of every successful call in every run, kept results included; the name in lower case. */
export const toolUsed = new Listeners<[name: string, args: JsonRecord]>();
