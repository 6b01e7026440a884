import type { SearchResult } from './search-results';

/** Until the next engine is asked besides one that is still silent. */
const PATIENCE_MS = 5000;
/** Until one that kept silent is asked first again. */
const REST_MS = 600_000;
/** For one engine. */
const TIMEOUT_MS = 30_000;

export interface Search {
  query: string;
  count: number;
  fetch: typeof fetch;
  signal: AbortSignal;
}

export interface Engine {
  name: string;
  /** Tells an engine from the same one with another key. */
  key: string;
  /** A failure is a message, and the next engine is asked. */
  ask(search: Search): Promise<SearchResult[] | string>;
}

interface Found {
  engine: Engine;
  results: SearchResult[];
}

/** Engines that have kept silent, by their keys, and when. */
const silent = new Map<string, number>();

const isResting = ({ key }: Engine): boolean => Math.abs(Date.now() - (silent.get(key) ?? 0)) < REST_MS;
const silenceOf = ({ name }: Engine): string => `${name} 一直没有回答`;

/**
 * Asks engines in their order, each when the one before it has failed or lets its user wait. The first that finds something
 * counts. Those that were silent a while ago come last.
 */
export async function findFirst(
  engines: readonly Engine[],
  search: Search,
): Promise<{ found: Found | null; failures: ReadonlyMap<Engine, string> }> {
  const rested = engines.filter(isResting);
  const order = [...engines.filter((engine) => !rested.includes(engine)), ...rested];
  const failures = new Map(rested.map((engine) => [engine, silenceOf(engine)]));
  const over = new AbortController();
  const signal = AbortSignal.any([search.signal, over.signal]);

  const ask = async (engine: Engine): Promise<Found | null> => {
    const limited = AbortSignal.any([signal, AbortSignal.timeout(TIMEOUT_MS)]);
    const answer = await engine.ask({ ...search, signal: limited });
    if (typeof answer !== 'string') silent.delete(engine.key);
    else if (!signal.aborted) failures.set(engine, answer);
    return typeof answer === 'string' ? null : { engine, results: answer };
  };
  const askFrom = async (place: number): Promise<Found | null> => {
    const engine = order[place];
    if (!engine || signal.aborted) return null;
    const asked = ask(engine);
    const early = await inTime(asked);
    if (early !== 'late') return early ?? askFrom(place + 1);
    failures.set(engine, silenceOf(engine));
    silent.set(engine.key, Date.now());
    return firstOf([asked, askFrom(place + 1)]);
  };
  try {
    const found = await askFrom(0);
    search.signal.throwIfAborted();
    return { found, failures };
  } finally {
    over.abort();
  }
}

async function inTime<T>(work: Promise<T>): Promise<T | 'late'> {
  let timer: NodeJS.Timeout | undefined;
  const late = new Promise<'late'>((resolve) => {
    timer = setTimeout(resolve, PATIENCE_MS, 'late');
  });
  return Promise.race([work, late]).finally(() => clearTimeout(timer));
}

/** The first that isn't null. */
const firstOf = <T>(works: readonly Promise<T | null>[]): Promise<T | null> =>
  Promise.any(works.map(async (work) => (await work) ?? Promise.reject())).catch(() => null);
