import { SETTINGS_PAGES, type SettingsPage } from '../shared/pages';
import type { SearchEntry } from '../shared/search';

/** What a feature tells the settings about its cards on one of their pages. */
export interface SettingsCards {
  page: SettingsPage;
  /** Whenever the page is shown: fills forms and lists with what may have changed. */
  fill?: () => unknown;
  /** Brings a script that has their `fill`, with the first visit. Until then nothing of the page can be used. */
  load?: () => Promise<() => unknown>;
  /** For the search, by the element to land on: the setting's name, and other words for it, parted by "、". */
  words?: Readonly<Record<string, readonly [label: string, aliases: string]>>;
}

const registered: SettingsCards[] = [];

export function registerSettingsCards(cards: SettingsCards): void {
  registered.push(cards);
}

export const cardsOf = (page: SettingsPage): SettingsCards[] => registered.filter((cards) => cards.page === page);

/** What the search can find, in the order of the pages. */
export function searchEntries(): SearchEntry[] {
  return SETTINGS_PAGES.flatMap(cardsOf).flatMap(({ page, words = {} }) =>
    Object.entries(words).map(([id, [label, aliases]]) => ({ id, page, label, aliases: aliases.split('、') })),
  );
}
