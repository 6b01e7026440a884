/*
 * Finds the memories in a workspace's folder and reads them from disk. scanMemoryFiles turns each
 * readable Markdown file but the index into an entry made from its frontmatter; readMemoryBody
 * fetches the text below that. updateMemoryIndex writes the index anew from the entries it is
 * given, so a caller scans again after a change.
 */
import { readdirSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { replaceFileSync } from '../../../../base/files/main/atomic';
import { readUserText } from '../../../../base/files/main/user-text';
import { ownFolder } from '../../../tools/main/own-folder';
import {
  INDEX_FILE,
  indexText,
  type MemoryFileEntry,
  parseFrontmatter,
  parseMemoryType,
} from '../../shared/workspace-memory';

/**
 * The cut comes after the sort, so the files changed longest ago drop out.
 */
const MAX_MEMORY_FILES = 200;
const FRONTMATTER_MAX_LINES = 30;

export const memoryFolder = (workDir: string): string | null => ownFolder(workDir, 'memory');

/** The plain ".md" files of a folder. */
export const markdownFiles = (folder: string): string[] =>
  readdirSync(folder, { withFileTypes: true })
    .filter((entry) => entry.isFile() && entry.name.endsWith('.md'))
    .map(({ name }) => name);

/** The memories of a folder, the last changed first. */
export function scanMemoryFiles(folder: string): MemoryFileEntry[] {
  let names: string[];
  try {
    names = markdownFiles(folder).filter((name) => name !== INDEX_FILE);
  } catch {
    return [];
  }
  // A file that can't be read gives null, which becomes an empty list here, so one bad file
  // doesn't spoil the scan.
  const entries = names.flatMap((filename) => entryOf(folder, filename) ?? []);
  return entries.sort((a, b) => b.mtimeMs - a.mtimeMs).slice(0, MAX_MEMORY_FILES);
}

function entryOf(folder: string, filename: string): MemoryFileEntry | null {
  const filePath = join(folder, filename);
  try {
    const { mtimeMs } = statSync(filePath);
    // Frontmatter that closes after the 30th line reaches the parser without its end.
    const top = (readUserText(filePath) ?? '').split('\n', FRONTMATTER_MAX_LINES).join('\n');
    const { frontmatter } = parseFrontmatter(top);
    const type = parseMemoryType(frontmatter.get('type'));
    const name = frontmatter.get('name') ?? filename.replace('.md', '');
    return { filename, filePath, mtimeMs, description: frontmatter.get('description') ?? null, type, name };
  } catch {
    return null;
  }
}

/** The text of a memory; null when it can't be read. */
export function readMemoryBody(path: string): string | null {
  try {
    return parseFrontmatter(readUserText(path) ?? '').body;
  } catch {
    return null;
  }
}

export function updateMemoryIndex(folder: string, entries: Parameters<typeof indexText>[0]): void {
  replaceFileSync(join(folder, INDEX_FILE), indexText(entries));
}
