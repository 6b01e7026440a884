import { createHash } from 'node:crypto';
import { join } from 'node:path';
import { localDateStr } from '../../../../base/data/shared/dates';
import { isRecord, recordOf, recordsOf } from '../../../../base/data/shared/objects';
import { asText, compareText, cutText } from '../../../../base/data/shared/text';
import { JsonFile } from '../../../../base/files/main/json-file';
import type { DeepMemoryStats, FactRecord, FactSearchHit } from '../../../../shell/bridge/shared/types';
import { scrubPII } from '../../shared/scrub-pii';
import { tokenize } from '../../shared/tokenize';

const SEARCH_LIMIT = 20;
const MAX_FACT_CHARS = 500;
const MAX_TAG_CHARS = 40;
const MAX_TAGS_PER_FACT = 8;
const STORE_VERSION = 1;
const LIST_LIMIT = 50;

/** What the deep scan keeps beside the facts. */
export interface ScanState {
  /** ISO time up to which archives have been read. */
  lastDeepMemoryScan: string | null;
  /** Tasks whose archives have been read. */
  processedTasks: string[];
  deepMemoryStats: DeepMemoryStats;
}

interface SearchOptions {
  /** A fact has to carry all of them. */
  tags?: readonly string[];
  dateFrom?: string;
  dateTo?: string;
  limit?: number;
}

type InsertResult =
  | { ok: true; id: string }
  | { ok: false; duplicate: true; id: string }
  | { ok: false; duplicate?: false; error: string };

const stores = new Map<string, FactStore>();

/** The one store of a memory folder; all who ask share it. */
export function getFactStore(memoryDir: string): FactStore {
  let store = stores.get(memoryDir);
  if (!store) {
    store = new FactStore(memoryDir);
    stores.set(memoryDir, store);
  }
  return store;
}

export function clearFactStoreCache(): void {
  stores.clear();
}

/** The same for the same content with the same tags. `copy` leads to another id where that one is taken. */
export function factId(content: string, tags: readonly string[], copy = 0): string {
  const key = JSON.stringify([content, [...tags].sort()]) + (copy > 0 ? copy : '');
  return `f_${createHash('sha1').update(key).digest('hex').slice(0, 6)}`;
}

/** Short statements about the user, found again by words, tags and days. The file is read once and written whole. */
export class FactStore {
  private readonly file: JsonFile;
  private facts: FactRecord[] | null = null;
  private byId = new Map<string, FactRecord>();
  /** The facts in which a token occurs. */
  private index = new Map<string, Set<FactRecord>>();
  private meta: ScanState = metaOf(undefined);

  constructor(memoryDir: string) {
    this.file = new JsonFile(join(memoryDir, 'facts.json'), {
      onDamaged: (aside) => console.warn('[memory] facts.json 解析失败，从空库启动：原文件留在', aside),
    });
  }

  /** Throws while the file is there, but can't be read. */
  load(): FactRecord[] {
    if (!this.facts) {
      const { facts, meta } = recordOf(this.file.read());
      this.meta = metaOf(meta);
      this.arrange(recordsOf<FactRecord>(facts).flatMap(factOf));
    }
    return this.facts!;
  }

  private arrange(facts: FactRecord[]): void {
    this.facts = facts;
    this.byId = new Map(facts.map((fact) => [fact.id, fact]));
    this.index = new Map();
    for (const fact of facts) this.addToIndex(fact);
  }

  private addToIndex(fact: FactRecord): void {
    for (const token of tokenize(`${fact.content} ${fact.tags.join(' ')}`)) {
      const found = this.index.get(token);
      if (found) found.add(fact);
      else this.index.set(token, new Set([fact]));
    }
  }

  insert(
    said: string,
    { tags: given, source = '', createdAt }: { tags?: readonly unknown[]; source?: string; createdAt?: string } = {},
  ): InsertResult {
    const facts = this.load();
    const content = cutText(scrubPII(said).trim(), MAX_FACT_CHARS);
    if (!content) return { ok: false, error: '内容为空' };
    const tags = (given ?? [])
      .map((tag) => cutText(String(tag).trim(), MAX_TAG_CHARS))
      .filter(Boolean)
      .slice(0, MAX_TAGS_PER_FACT);
    let id = factId(content, tags);
    for (let copy = 1; this.byId.has(id); copy++) {
      if (isSame(this.byId.get(id)!, content, tags)) return { ok: false, duplicate: true, id };
      id = factId(content, tags, copy);
    }
    const fact: FactRecord = {
      id,
      content,
      tags,
      source,
      createdAt: createdAt || localDateStr(),
      lastAccessed: null,
      accessCount: 0,
    };
    this.write([...facts, fact]);
    facts.push(fact);
    this.byId.set(id, fact);
    this.addToIndex(fact);
    return { ok: true, id };
  }

  /** Takes over those of another computer that aren't here yet. */
  bring(brought: unknown): void {
    const facts = this.load();
    const lacking = recordsOf<FactRecord>(brought)
      .flatMap(factOf)
      .filter(({ id }) => !this.byId.has(id));
    if (lacking.length === 0) return;
    const all = [...facts, ...lacking];
    this.write(all);
    this.arrange(all);
  }

  /** The facts that share most with the query; all of them without one. */
  search(
    query = '',
    { tags = [], dateFrom, dateTo, limit }: SearchOptions = {},
  ): { results: FactSearchHit[]; total: number } {
    const facts = this.load();
    const tokens = new Set(tokenize(query));
    const scores = new Map<FactRecord, number>(tokens.size > 0 ? [] : facts.map((fact) => [fact, 0]));
    for (const token of tokens)
      for (const fact of this.index.get(token) ?? []) scores.set(fact, (scores.get(fact) ?? 0) + 1);
    const hits = [...scores]
      .filter(
        ([fact]) =>
          tags.every((tag) => fact.tags.includes(tag)) &&
          (!dateFrom || fact.createdAt >= dateFrom) &&
          (!dateTo || fact.createdAt <= dateTo),
      )
      .sort(([a, scoreA], [b, scoreB]) => scoreB - scoreA || compareText(b.createdAt, a.createdAt))
      .map(([{ id, content, tags, source, createdAt }, score]) => ({ id, content, tags, source, createdAt, score }));
    return { results: hits.slice(0, limit || SEARCH_LIMIT), total: hits.length };
  }

  /** All that are in use, the most frequent first. */
  tags(): string[] {
    const counts = new Map<string, number>();
    for (const tag of this.load().flatMap((fact) => fact.tags)) counts.set(tag, (counts.get(tag) ?? 0) + 1);
    return [...counts].sort(([, a], [, b]) => b - a).map(([tag]) => tag);
  }

  /** The newest first. */
  listFacts({ offset, limit }: { offset?: number; limit?: number } = {}): { facts: FactRecord[]; total: number } {
    const facts = this.load();
    const start = Math.max(0, Math.trunc(Number(offset)) || 0);
    const count = Math.max(1, Math.trunc(Number(limit)) || LIST_LIMIT);
    const sorted = [...facts].sort((a, b) => compareText(b.createdAt, a.createdAt) || compareText(b.id, a.id));
    return { facts: sorted.slice(start, start + count), total: facts.length };
  }

  remove(id: string): { ok: true } | { ok: false; error: string } {
    const isGone = this.removeAll((fact) => fact.id === id).length > 0;
    return isGone ? { ok: true } : { ok: false, error: '未找到该事实' };
  }

  /** Gives those that are gone. */
  removeAll(isGone: (fact: FactRecord) => boolean): FactRecord[] {
    const facts = this.load();
    const gone = facts.filter(isGone);
    if (gone.length === 0) return gone;
    const others = facts.filter((fact) => !gone.includes(fact));
    this.write(others);
    this.arrange(others);
    return gone;
  }

  size(): number {
    return this.load().length;
  }

  getMeta(): Readonly<ScanState> {
    this.load();
    return this.meta;
  }

  updateDeepMemoryMeta(state: Partial<ScanState>): void {
    const facts = this.load();
    const meta = { ...this.meta, ...state };
    this.write(facts, meta);
    this.meta = meta;
  }

  /** Comes first: what the file doesn't take, nobody is told. */
  private write(facts: readonly FactRecord[], meta = this.meta): void {
    this.file.write({ facts, meta: { version: STORE_VERSION, ...meta } });
  }
}

const isSame = (fact: FactRecord, content: string, tags: readonly string[]): boolean =>
  fact.content === content && String([...fact.tags].sort()) === String([...tags].sort());

/** A stored fact with what every reader relies on; other members stay with it. */
function factOf(stored: FactRecord): FactRecord[] {
  const { id, content, tags, source, createdAt } = stored as unknown as Record<string, unknown>;
  if (typeof id !== 'string' || !id) return [];
  const texts = Array.isArray(tags) ? tags.filter((tag) => typeof tag === 'string') : [];
  return [{ ...stored, content: asText(content), tags: texts, source: asText(source), createdAt: asText(createdAt) }];
}

function metaOf(stored: unknown): ScanState {
  const { lastDeepMemoryScan, processedTasks, deepMemoryStats } = recordOf(stored);
  return {
    lastDeepMemoryScan: typeof lastDeepMemoryScan === 'string' ? lastDeepMemoryScan : null,
    processedTasks: Array.isArray(processedTasks) ? processedTasks.map(String) : [],
    deepMemoryStats: isRecord(deepMemoryStats)
      ? (deepMemoryStats as unknown as DeepMemoryStats)
      : { totalRuns: 0, totalFactsInserted: 0 },
  };
}
