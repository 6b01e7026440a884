/*
 * Connects the pages with the agent's memory through handlers on the bridge, and hooks it into
 * export, clearing and shutdown. Modules are imported inside the handlers, so the start doesn't
 * wait for them. The fact and scan handlers run through `answer`, which turns a throw into a
 * reply; `memoryBundle` does that for itself.
 */
import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { notOk } from '../../../shell/bridge/shared/failures';
import { proxiedFetch } from '../../../shell/settings/main/proxy';
import type { MainContext } from '../../../shell/start/main/context';
import { getArchiveDir } from '../../main/archive';

/** The pages' way to what the agent remembers. It is loaded when somebody asks. */
export function registerMemory(context: MainContext): void {
  const { bridge, life, userData, store, log, now } = context;
  const memoryDir = join(userData, 'memory');
  // Asked for anew at each call instead of being kept: after a clearing this gives a fresh store,
  // not the old one.
  const facts = async () => (await import('./facts/fact-store')).getFactStore(memoryDir);
  /** A failure is part of the answer, with `nothing` in the place of what was asked for. */
  const answer = async <F extends object, T>(channel: string, nothing: F, work: () => Promise<T>) => {
    // The `await` is needed: a promise returned without it would reject outside this `try`.
    try {
      return await work();
    } catch (error) {
      log.warn(`[${channel}] 失败:`, errorMessage(error));
      // `nothing` is spread last, so a page finds an empty list or a 0 where it expects its data.
      return { ...notOk(error), ...nothing };
    }
  };

  const carried = async () => (await import('./carried')).carriedMemory(userData);
  life.exportParts.push({
    name: '_memory',
    take: async (withKeys) => (await carried()).take(withKeys),
    bring: async (part) => (await carried()).bring(part),
  });
  // Holds the controller of the scan started last; null until the first. Aborting one that has
  // finished does nothing.
  let scan: AbortController | null = null;
  life.onEnd.push(() => scan?.abort());
  // A cached store still has the old facts in memory and would write them all back at its next
  // insert.
  life.onCleared.push(async () => (await import('./facts/fact-store')).clearFactStoreCache());
  bridge.handle('memory-bundle', async (request) =>
    (await import('./workspace/memory-bundle')).memoryBundle(request, userData),
  );
  bridge.handle('memory-fact-stats', () =>
    answer('memory-fact-stats', { total: 0 as const }, async () => {
      const known = await facts();
      const { lastDeepMemoryScan, deepMemoryStats: stats } = known.getMeta();
      return { ok: true as const, total: known.size(), lastDeepMemoryScan, stats };
    }),
  );
  bridge.handle('memory-fact-list', (filter) =>
    answer('memory-fact-list', { facts: [] as [], total: 0 as const }, async () => {
      const { query = '', tags = [], offset, limit } = filter ?? {};
      const known = await facts();
      // Without words or tags there is nothing to score, so the list comes newest first and can be
      // paged with `offset`.
      if (!query && !(Array.isArray(tags) && tags.length > 0))
        return { ok: true as const, ...known.listFacts({ offset, limit }) };
      // The 50 matches the default of `listFacts`; the store's own default for a search is 20.
      const { results, total } = known.search(query, { tags, limit: limit || 50 });
      return { ok: true as const, facts: results, total };
    }),
  );
  bridge.handle('memory-fact-remove', (fact) =>
    answer('memory-fact-remove', {}, async () => {
      const id = fact?.id;
      // Checked before the store is asked for, so a bad request doesn't load the file.
      if (!id || typeof id !== 'string') return { ok: false as const, error: '缺少事实 ID' };
      return (await facts()).remove(id);
    }),
  );
  bridge.handle('memory-deep-memory-scan', () =>
    answer('memory-deep-memory-scan', {}, async () => {
      const { runDeepMemoryScan } = await import('./facts/deep-memory');
      const apiConfig = { ...store.read('aiConfig'), utilityModel: store.read('aiUtilityModel') };
      const fetch = proxiedFetch(context);
      const sessionsDir = getArchiveDir(context);
      scan = new AbortController();
      return runDeepMemoryScan({ memoryDir, sessionsDir, apiConfig, fetch, now, force: true, signal: scan.signal });
    }),
  );
}
