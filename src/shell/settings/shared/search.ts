import type { SettingsPage } from './pages';

/** A setting that the search finds by its name and by other words for it. */
export interface SearchEntry {
  /** Element to land on. */
  id: string;
  /** Key of the settings page it lies on. */
  page: SettingsPage;
  label: string;
  aliases: readonly string[];
}

export interface SearchResult {
  entry: SearchEntry;
  score: number;
  /** The alias that matched, when it matched better than the name. */
  alias: string | null;
}

/** Whether somebody types "HTTP 代理" or "http代理" makes no difference. */
const plain = (text: string): string => text.toLowerCase().replace(/\s+/g, '');

/** 3 the same, 2 begins with the query, 1 holds it elsewhere. */
function scoreOf(candidate: string, query: string): number {
  const text = plain(candidate);
  if (text === query) return 3;
  return text.startsWith(query) ? 2 : Number(text.includes(query));
}

/** Best matches first; equal ones keep their order. */
export function searchSettings(entries: readonly SearchEntry[], text: string): SearchResult[] {
  const query = plain(text);
  if (!query) return [];
  const results = entries.map((entry): SearchResult => {
    let score = scoreOf(entry.label, query);
    let alias: string | null = null;
    for (const candidate of entry.aliases) {
      if (scoreOf(candidate, query) <= score) continue;
      score = scoreOf(candidate, query);
      alias = candidate;
    }
    return { entry, score, alias };
  });
  return results.filter(({ score }) => score > 0).sort((a, b) => b.score - a.score);
}

/** The text before, in and after the first match; all of it before when there is none. */
export function splitAtMatch(text: string, query: string): readonly [string, string, string] {
  const start = query ? text.toLowerCase().indexOf(query.toLowerCase()) : -1;
  if (start < 0) return [text, '', ''];
  const end = start + query.length;
  return [text.slice(0, start), text.slice(start, end), text.slice(end)];
}
