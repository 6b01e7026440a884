/** Where a shell may be at some point of a line: it goes on where a change of folder has failed, too. */
export interface Place {
  /** As seen from where the line begins. */
  folders: readonly string[];
  /** It has gone to a folder that nobody can tell beforehand. */
  isLost: boolean;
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

export function either(one: Place, other: Place): Place {
  const folders = [...new Set([...one.folders, ...other.folders])];
  // Nobody writes a line with many.
  const isLost = one.isLost || other.isLost || folders.length > MAX_FOLDERS;
  if (one.isLost === isLost && folders.length === one.folders.length) return one;
  return { folders: folders.slice(0, MAX_FOLDERS), isLost, before: other.before ?? one.before };
}

/** `target`: undefined for one that can't be told. */
export function goTo(place: Place, target: string | undefined): Place {
  if (target === '-') return { ...(place.before ?? place), before: place };
  const isDeep = place.folders.some((folder) => folder.split('/').length > MAX_DEPTH);
  if (target === undefined || (isDeep && !isAbsolute(target)))
    return place.isLost ? place : { ...place, isLost: true, before: place };
  const folders = [...new Set(place.folders.map((folder) => below(folder, target)))];
  return { folders, isLost: place.isLost && !isAbsolute(target), before: place };
}
