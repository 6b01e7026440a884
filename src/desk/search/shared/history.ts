const SEARCH_HISTORY_MAX = 10;

/** The queries with a new one in front. One that was typed on takes the place of its beginning. */
export function withQuery(history: readonly string[], typed: string): string[] {
  const query = typed.trim();
  if (!query) return [...history];
  const [newest, ...older] = history;
  const others = newest && query.startsWith(newest) ? older : history;
  return [query, ...others.filter((other) => other !== query)].slice(0, SEARCH_HISTORY_MAX);
}
