import { asText } from '../../../../base/data/shared/text';
import type { DataArea, Day } from '../../../../shell/store/shared/records';
import type { UserRecords } from '../user-records';
import type { Period } from './periods';

/** Empty ones are left out. */
export type Lines = readonly (string | false | null | undefined)[];

/** Records that can be found by their words. Those with the same words are told as one. */
export interface Searchable {
  texts: readonly string[];
  /** The records at these places, in stored order; `excerpt` is what of their text lies nearest to the message. */
  tell(places: readonly number[], excerpt: string): string;
}

/** One of the user's tools, as the companion gets to know it. */
export interface Area {
  title: string;
  /** Without it, the area is nobody's secret. */
  permission?: DataArea;
  /** What she is to do with it. The prompt says it only when she gets to see the area. */
  rule?: string;
  /** A little thing that she may bring up by herself today, at a good time for it. */
  nudge?(records: UserRecords): string | false;
  /** How it stands today; nothing for one without records. */
  now?(records: UserRecords): Lines;
  /** `now` tells all of today; `during` isn't asked for it. */
  tellsToday?: true;
  /** What it holds of some days that the user speaks of. Each line names them. */
  during?(records: UserRecords, period: Period): Lines;
  /** `periods`: what the user speaks of, too, so that what repeats can be counted in them. */
  byWords?(records: UserRecords, periods: readonly Period[]): Searchable;
}

export function searchable<T>(
  records: readonly T[],
  wordsOf: (record: T) => string,
  tell: (same: T[], excerpt: string) => string,
): Searchable {
  return {
    texts: records.map((record) => asText(wordsOf(record))),
    tell: (places, excerpt) =>
      tell(
        places.map((place) => records[place]!),
        excerpt,
      ),
  };
}

export const within = ({ from, to }: Pick<Period, 'from' | 'to'>, day: Day | '' | null | undefined): boolean =>
  !!day && from <= day && day <= to;
