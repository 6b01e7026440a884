import { recordOf, recordsOf } from '../../../base/data/shared/objects';
import { INDEX_FILE } from '../../memory/shared/workspace-memory';

export interface Memory {
  filename: string;
  content: string;
}

export const memoryFolder = (workspace: string): string => `${workspace.replaceAll('\\', '/')}/.lorwen/memory`;

/** What a folder's answer holds, without the index, which is made anew at each write. */
export const memoriesOf = (answer: unknown): Memory[] =>
  recordsOf<Memory>(recordOf(answer).files)
    .filter(({ filename, content }) => filename && filename !== INDEX_FILE && typeof content === 'string')
    .map(({ filename, content }) => ({ filename, content }));

/** To the last character. */
export function isSameMemory(one: readonly Memory[], other: readonly Memory[]): boolean {
  const known = new Map(other.map(({ filename, content }) => [filename, content]));
  return one.length === other.length && one.every(({ filename, content }) => known.get(filename) === content);
}
