import { getMemorySystemPrompt, HOW_MEMORIES_LOAD_SECTION } from '../../shared/memory-guide';
import { formatMemoryManifest, type MemoryFileEntry } from '../../shared/workspace-memory';
import { memoryFolder, readMemoryBody, scanMemoryFiles } from './memory-scan';

const MAX_WHOLE = 30_000; // characters, together; what doesn't fit is one line, as the others are

/**
 * What the prompt tells of a workspace's memories: how they work, those that always apply, and a line for each other.
 * Who can't save any is only told how to read them.
 */
export function loadMemoryMd(workDir: string, canSave = true): { text: string; count: number } {
  const folder = memoryFolder(workDir);
  const entries = folder ? scanMemoryFiles(folder) : [];
  if (!canSave && entries.length === 0) return { text: '', count: 0 };
  const whole: string[] = [];
  const others: MemoryFileEntry[] = [];
  let room = MAX_WHOLE;
  for (const entry of entries) {
    const applies = entry.type === 'user' || entry.type === 'feedback';
    const body = applies ? readMemoryBody(entry.filePath)?.trim() : undefined;
    if (body === undefined || body.length > room) {
      others.push(entry);
      continue;
    }
    room -= body.length;
    whole.push(`### ${entry.name} [${entry.type}]\n\n${body}\n`);
  }
  const index = others.length > 0 ? [`## Index\n\n${formatMemoryManifest(others)}`] : [];
  const guide = canSave ? getMemorySystemPrompt() : HOW_MEMORIES_LOAD_SECTION;
  return { text: [guide, ...whole, ...index].join('\n'), count: entries.length };
}
