import { isRecord, type JsonRecord, ownValue } from '../../../base/data/shared/objects';
import { recTs } from '../../../shell/store/shared/record-time';

export interface HashValue {
  (value: unknown): Promise<string>;
  /** Called often in the midst of long lists, where others must have their turn. */
  rest?: () => Promise<void>;
}
/** Content hashes by the text of a record's id. */
export type Hashes = Readonly<Record<string, string>>;

export interface ConflictEntry {
  /** The version that gave way. */
  value: unknown;
  note: string;
}

interface RecordBase {
  __recHashes: Hashes;
}

export interface MergeResult {
  /** Absent: the key is to be deleted. */
  merged?: unknown;
  baseOut: RecordBase | string | null;
  conflicts: ConflictEntry[];
  /** Whether `merged` differs from the local value. */
  changed: boolean;
}

export interface MergeTimes {
  localMtime?: number;
  remoteMtime?: number;
}

interface Version {
  value: unknown;
  hash: string;
}

/** Begins the names of elements that are known by their content alone. No id hides one: it would need the same hash. */
const CONTENT = '\0';

/** The text that names a record; undefined for what is none. */
export function recordId(value: unknown): string | undefined {
  const id = isRecord(value) ? value.id : undefined;
  return typeof id === 'string' || typeof id === 'number' ? String(id) : undefined;
}

export function isRecordArray(value: unknown): value is JsonRecord[] {
  return Array.isArray(value) && value.length > 0 && value.every((element) => recordId(element) !== undefined);
}

export const recordBaseOf = (base: unknown): Hashes | undefined =>
  isRecord(base) && isRecord(base.__recHashes) ? (base.__recHashes as Hashes) : undefined;

/** By id; an element without one, or with one that is taken, by its content. */
async function versionsOf(list: readonly unknown[], hashValue: HashValue): Promise<Map<string, Version>> {
  const versions = new Map<string, Version>();
  for (const value of list) {
    const hash = await hashValue(value);
    const id = recordId(value);
    const name = id === undefined || versions.has(id) ? CONTENT + hash : id;
    versions.set(name, { value, hash });
  }
  return versions;
}

/** The hash of each record of a list, by its id. */
export async function recordHashes(list: readonly unknown[], hashValue: HashValue): Promise<Hashes> {
  return hashesOf(await versionsOf(list, hashValue), hashValue, isId);
}

/** The same with the elements that are known by their content alone. */
export async function elementHashes(list: readonly unknown[], hashValue: HashValue): Promise<Hashes> {
  return hashesOf(await versionsOf(list, hashValue), hashValue);
}

const isId = (name: string): boolean => !name.startsWith(CONTENT);

async function hashesOf(
  versions: ReadonlyMap<string, Version>,
  { rest }: HashValue,
  isWanted = (_name: string): boolean => true,
): Promise<Hashes> {
  // Without a prototype, "__proto__" is a name like any other.
  const hashes: Record<string, string> = Object.create(null);
  for (const [name, { hash }] of versions) {
    await rest?.();
    if (isWanted(name)) hashes[name] = hash;
  }
  return hashes;
}

const isIndex = (name: string): boolean => /^(0|[1-9]\d{0,9})$/.test(name) && Number(name) < 2 ** 32 - 1;

/** Both ends visit the records in one order: ids that are whole numbers first, by their size. */
function inVisitOrder(names: Iterable<string>): string[] {
  const indexes: string[] = [];
  const others: string[] = [];
  for (const name of names) (isIndex(name) ? indexes : others).push(name);
  return indexes.sort((a, b) => Number(a) - Number(b)).concat(others);
}

/** Which of two versions stays, and whether the other is a change that gives way without being older. */
function choose(local: Version, remote: Version, base: string | undefined): { kept: Version; lost?: Version } {
  const localTime = recTs(local.value);
  const remoteTime = recTs(remote.value);
  if (localTime && remoteTime && localTime !== remoteTime) return { kept: remoteTime > localTime ? remote : local };
  if (base === local.hash) return { kept: remote };
  return remote.hash === base ? { kept: local } : { kept: local, lost: remote };
}

/** Three-way merge of two lists of records. What only one side deleted stays deleted, unless the other has changed it. */
export async function mergeRecords(
  hashValue: HashValue,
  localList: readonly unknown[],
  remoteList: readonly unknown[],
  base: Hashes = {},
): Promise<{ merged: unknown[]; baseOut: Hashes; conflicts: unknown[] }> {
  const local = await versionsOf(localList, hashValue);
  const remote = await versionsOf(remoteList, hashValue);
  const kept = new Map<string, Version>();
  const conflicts: unknown[] = [];
  for (const name of inVisitOrder(new Set([...local.keys(), ...remote.keys()]))) {
    await hashValue.rest?.();
    const ours = local.get(name);
    const theirs = remote.get(name);
    // Mostly nothing has changed.
    if (ours && ours.hash === theirs?.hash) kept.set(name, ours);
    else if (ours && theirs) {
      const choice = choose(ours, theirs, ownValue(base, name));
      kept.set(name, choice.kept);
      if (choice.lost) conflicts.push(choice.lost.value);
    } else {
      const only = (ours ?? theirs)!;
      if (only.hash !== ownValue(base, name)) kept.set(name, only);
    }
  }
  const baseOut = await hashesOf(kept, hashValue, isId);
  const known = new Set<string>();
  for (const [name, { hash }] of kept) if (isId(name)) known.add(hash);
  await hashValue.rest?.();
  const merged: unknown[] = [];
  const take = (name: string): void => {
    const version = kept.get(name);
    if (version && !(name.startsWith(CONTENT) && known.has(version.hash))) merged.push(version.value);
  };
  for (const name of local.keys()) take(name);
  for (const name of kept.keys()) if (!local.has(name)) take(name);
  return { merged, baseOut, conflicts };
}

async function mergeLists(
  hashValue: HashValue,
  key: string,
  local: unknown[],
  remote: unknown[],
  base: unknown,
): Promise<MergeResult> {
  const hashes = recordBaseOf(base) ?? (Array.isArray(base) ? await elementHashes(base, hashValue) : undefined);
  const result = await mergeRecords(hashValue, local, remote, hashes);
  return {
    merged: result.merged,
    baseOut: { __recHashes: result.baseOut },
    conflicts: result.conflicts.map((value) => ({ value, note: `${key}#${recordId(value)}` })),
    changed: (await hashValue(result.merged)) !== (await hashValue(local)),
  };
}

/** One side holds a list, the other something else: no time decides that. */
function settleShapes(key: string, local: unknown, remote: unknown, base: unknown): MergeResult {
  const isListBase = Array.isArray(base) || recordBaseOf(base) !== undefined;
  const takesRemote = isListBase && Array.isArray(remote);
  const side = !isListBase ? 'unknown' : takesRemote ? 'local' : 'remote';
  const [merged, lost] = takesRemote ? [remote, local] : [local, remote];
  return {
    merged,
    baseOut: null,
    conflicts: [{ value: lost, note: `${key}#type-mutated-${side}` }],
    changed: takesRemote,
  };
}

async function mergeWhole(
  hashValue: HashValue,
  key: string,
  local: unknown,
  remote: unknown,
  base: unknown,
  { localMtime = 0, remoteMtime = 0 }: MergeTimes,
): Promise<MergeResult> {
  const [ours, theirs] = [await hashValue(local), await hashValue(remote)];
  const before = base == null ? undefined : await hashValue(base);
  const keepLocal: MergeResult = { merged: local, baseOut: ours, conflicts: [], changed: false };
  const takeRemote: MergeResult = { merged: remote, baseOut: theirs, conflicts: [], changed: true };
  if (ours === theirs) return keepLocal;
  if (before === ours) return takeRemote;
  if (before === theirs) return keepLocal;
  if (remoteMtime !== localMtime) return remoteMtime > localMtime ? takeRemote : keepLocal;
  return { ...keepLocal, conflicts: [{ value: remote, note: key }] };
}

/** What a key is to hold once the other end's value has come. `undefined` stands for a missing value. */
export async function mergeKey(
  hashValue: HashValue,
  key: string,
  local: unknown,
  remote: unknown,
  base: unknown,
  times: MergeTimes = {},
): Promise<MergeResult> {
  const plain = { baseOut: null, conflicts: [] };
  if (remote === undefined) {
    const isDeleted = local !== undefined && base != null && (await isUnchanged(hashValue, local, base));
    return isDeleted ? { ...plain, changed: true } : { ...plain, merged: local, changed: false };
  }
  if (local === undefined) return { ...plain, merged: remote, changed: true };
  if (!isRecordArray(local) && !isRecordArray(remote)) return mergeWhole(hashValue, key, local, remote, base, times);
  if (!Array.isArray(local) || !Array.isArray(remote)) return settleShapes(key, local, remote, base);
  return mergeLists(hashValue, key, local, remote, base);
}

const isUnchanged = async (hashValue: HashValue, value: unknown, base: unknown): Promise<boolean> =>
  (await hashValue(base)) === (await hashValue(value));
