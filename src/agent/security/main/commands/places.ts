/** Where a shell may be at some point of a line: it goes on where a change of folder has failed, too. */
export interface Place {
  /** As seen from where the line begins. */
  folders: readonly string[];
  /** It has gone to a folder that nobody can tell beforehand. */
  isLost: boolean;
  /** Of folders where it only is because a change of folder has failed: where that led. */
  insteadOf?: ReadonlyMap<string, string>;
  /** Where `cd -` leads. */
  before?: Place;
}

const MAX_FOLDERS = 3;
const MAX_DEPTH = 10;

/** Whether a path of a command is the same in every folder. */
export const isAbsolute = (path: string): boolean => /^(?:[/\\~%]|[a-z]:)/i.test(path);

/** A path as seen from where the line begins, when it was written in a folder of it. */
export const below = (folder: string, path: string): string =>
  folder === '.' || isAbsolute(path) ? path : `${folder}/${path}`;

/** How the shell comes to a folder: by a change to another one that has failed, or surely. */
type Way = readonly [folder: string, missed: string | undefined];

const waysOf = ({ folders, insteadOf }: Place): Way[] => folders.map((folder) => [folder, insteadOf?.get(folder)]);

/** Where several ways lead to a folder, it counts as sure unless they have the same failure in common. */
const failuresIn = (ways: readonly Way[]): Map<string, string> =>
  new Map(
    ways.flatMap(([folder, missed]) =>
      missed !== undefined && ways.every((way) => way[0] !== folder || way[1] === missed) ? [[folder, missed]] : [],
    ),
  );

export function either(one: Place, other: Place): Place {
  if (one === other) return one;
  const folders = [...new Set([...one.folders, ...other.folders])];
  // Nobody writes a line with many.
  const isLost = one.isLost || other.isLost || folders.length > MAX_FOLDERS;
  const insteadOf = failuresIn([...waysOf(one), ...waysOf(other)]);
  const [left, otherLeft] = [one, other].map(({ before }) => before && { ...before, before: undefined });
  const before = left && otherLeft ? either(left, otherLeft) : (left ?? otherLeft);
  return { folders: folders.slice(0, MAX_FOLDERS), isLost, insteadOf, before };
}

/** `target`: undefined for one that can't be told. */
export function goTo(place: Place, target: string | undefined): Place {
  if (target === '-') return { ...(place.before ?? place), before: place };
  const isDeep = place.folders.some((folder) => folder.split('/').length > MAX_DEPTH);
  if (target === undefined || (isDeep && !isAbsolute(target)))
    return place.isLost ? place : { ...place, isLost: true, before: place };
  const folders = [...new Set(place.folders.map((folder) => below(folder, target)))];
  const insteadOf = failuresIn(waysOf(place).map(([folder, missed]) => [below(folder, target), missed]));
  return { folders, isLost: place.isLost && !isAbsolute(target), insteadOf, before: place };
}

/** Where the shell is when there is no `target`. */
export function stayIn(place: Place, target: string | undefined): Place {
  if (target === undefined || target === '-') return place;
  const insteadOf = new Map(
    place.folders.map((folder) => [folder, place.insteadOf?.get(folder) ?? below(folder, target)]),
  );
  return { ...place, insteadOf };
}
