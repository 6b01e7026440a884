/*
 * Collects the agent's texts and facts from a user-data folder and merges such a collection into
 * another one. TEXTS rules both ways: take looks for files there, and bring accepts a path only if
 * it fits there. Texts are merged line by line, while facts are left to the fact store.
 */
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { recordOf } from '../../../base/data/shared/objects';
import { replaceFileSync } from '../../../base/files/main/atomic';
import { entriesOf } from '../../../base/files/main/folder-entries';
import { isSafeFileName } from '../../../base/files/main/paths';
import { changeUserText, readUserText } from '../../../base/files/main/user-text';
import type { ExportPart } from '../../../shell/start/main/context';
import { getFactStore } from './facts/fact-store';

/** What the agent has learned of its user, and the guidelines, lie here: "" is the user-data folder itself. */
const TEXTS: readonly [folder: string, name: RegExp][] = [
  ['', /^(?:LORWEN\.md|mcp-memory\.jsonl)$/],
  ['memory', /^(?:pinned|longterm|memory)\.md$/],
  ['memory/daily', /^\d{4}-\d\d-\d\d\.md$/],
  ['experience', /\.md$/],
];

/** Takes what the agent remembers to another computer. What is remembered there stays, and what it lacks stands below. */
export const carriedMemory = (userData: string): Omit<ExportPart, 'name'> => ({
  async take() {
    const paths = TEXTS.flatMap(([folder, name]) =>
      entriesOf(join(userData, folder))
        .filter((entry) => entry.isFile() && name.test(entry.name))
        .map((entry) => (folder ? `${folder}/${entry.name}` : entry.name)),
    );
    const texts = Object.fromEntries(paths.map((path) => [path, readUserText(join(userData, path)) ?? '']));
    return { content: { texts, facts: getFactStore(join(userData, 'memory')).load() }, left: 0 };
  },
  // The part comes from elsewhere, so its shape is checked: entries that aren't text or whose path
  // doesn't fit are passed over, and the rest still goes in.
  async bring(part) {
    const { texts, facts } = recordOf(part);
    for (const [path, text] of Object.entries(recordOf(texts)))
      if (isCarried(path) && typeof text === 'string') addLines(join(userData, path), text);
    getFactStore(join(userData, 'memory')).bring(facts);
  },
});

function isCarried(path: string): boolean {
  const [name = '', ...folders] = path.split('/').reverse();
  const place = TEXTS.find(([folder]) => folder === folders.reverse().join('/'));
  // Both checks are needed: the pattern for experience asks just for the ending, so a\b.md would
  // fit it.
  return isSafeFileName(name) && place?.[1].test(name) === true;
}

function addLines(path: string, text: string): void {
  if (!existsSync(path)) {
    replaceFileSync(path, text);
    return;
  }
  // Lines are compared without outer blanks and whatever the line ending, so a differently
  // indented copy counts as known.
  const known = new Set((readUserText(path) ?? '').split(/\r?\n/).map((line) => line.trim()));
  const lacking = text.split(/\r?\n/).filter((line) => !known.has(line.trim()));
  // With nothing lacking the file isn't touched, which makes bringing the same text twice
  // harmless. trimEnd keeps blank lines from piling up before the added ones.
  if (lacking.length > 0) changeUserText(path, (before) => `${before.trimEnd()}\n${lacking.join('\n')}\n`);
}
