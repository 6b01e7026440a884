import { formatMemoryManifest, type MemoryFileEntry } from '../../shared/workspace-memory';
import { memoryFolder, readMemoryBody, scanMemoryFiles } from './memory-scan';

const MAX_WHOLE = 30_000; // characters, together; what doesn't fit is one line, as the others are

const HOW_TO_READ = `类型是 user 和 feedback 的，全文在下面；别的只有一行，要依据它做事时，先用 read_memory 读全文。
记忆会过时：照着做之前，先看看现在是不是还这样。
`;

/** What the prompt tells of a workspace's memories: those that always apply, and a line for each other. */
export function loadMemoryMd(workDir: string): { text: string; count: number } {
  const folder = memoryFolder(workDir);
  const entries = folder ? scanMemoryFiles(folder) : [];
  if (entries.length === 0) return { text: '', count: 0 };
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
  return { text: [HOW_TO_READ, ...whole, ...index].join('\n'), count: entries.length };
}
