import { isRecord, ownValue } from '../../../base/data/shared/objects';
import { namesOf, type Parts, partsOf, recordFrom } from '../../../shell/store/shared/changes';
import { saysNothing } from './emptiness';
import type { Hashes, HashValue } from './merge';

/** The parts of a value by name; null for one that has none. */
function divide(value: unknown, parts: Parts | undefined): Map<string, unknown> | null {
  if (!parts) return null;
  if (!Array.isArray(value)) return isRecord(value) ? new Map(Object.entries(value)) : null;
  const names = namesOf(value, parts);
  return new Map(value.map((element, place) => [names[place]!, element]));
}

const partsWithin = (value: unknown, parts: Parts, name: string): Parts | undefined =>
  Array.isArray(value) ? parts.each : partsOf(parts, name);

const pathOf = (path: string, name: string): string => `${path}/${JSON.stringify(name)}`;

/** The hashes of a value and of all its parts, by their path; the value's own is "". `leaves`: only of what has no parts. */
export async function partHashes(
  hashValue: HashValue,
  value: unknown,
  parts: Parts | undefined,
  leaves = false,
  path = '',
): Promise<Hashes> {
  const divided = divide(value, parts);
  const hashes: [string, string][] = divided && leaves ? [] : [[path, await hashValue(value)]];
  for (const [name, part] of divided ?? []) {
    const within = partsWithin(value, parts!, name);
    const inside = await partHashes(hashValue, part, within, leaves, pathOf(path, name));
    for (const entry of Object.entries(inside)) hashes.push(entry);
  }
  return Object.fromEntries(hashes);
}

interface PartMerge {
  hashValue: HashValue;
  /** Of the value that both sides had; undefined: there was none. */
  base: Hashes | undefined;
  /** Of a part that both have changed, the later side's stays. */
  remoteIsLater: boolean;
  /** Hears of each that the other side had changed, and of which ours stays. */
  onRefused: () => void;
}

/** Each part as the side has it that changed it. */
export async function mergeParts(
  merge: PartMerge,
  local: unknown,
  remote: unknown,
  parts: Parts | undefined,
  path = '',
): Promise<unknown> {
  const { hashValue, base = {}, remoteIsLater, onRefused } = merge;
  const ours = local === undefined ? undefined : await hashValue(local);
  const theirs = remote === undefined ? undefined : await hashValue(remote);
  const before = ownValue(base, path);
  if (ours === theirs || before === theirs) return local;
  if (before === ours) return remote;
  const ourParts = divide(local, parts);
  const theirParts = divide(remote, parts);
  if (!ourParts || !theirParts || Array.isArray(local) !== Array.isArray(remote)) {
    // What both have begun apart from each other may be a mere default on one side.
    if (before === undefined && saysNothing(local) !== saysNothing(remote)) return saysNothing(local) ? remote : local;
    if (remoteIsLater) return remote;
    onRefused();
    return local;
  }
  const merged = new Map<string, unknown>();
  for (const name of new Set([...ourParts.keys(), ...theirParts.keys()])) {
    const within = partsWithin(local, parts!, name);
    const part = await mergeParts(merge, ourParts.get(name), theirParts.get(name), within, pathOf(path, name));
    if (part !== undefined) merged.set(name, part);
  }
  return Array.isArray(local) ? [...merged.values()] : recordFrom(merged, parts!);
}
