import type { JsonRecord } from '../../../base/data/shared/objects';
import { getToolMeta } from './tool-meta';

/** How pages show a tool's calls. What is missing shows nothing, or what holds for every tool. */
export interface ToolCard {
  /** Behind the name, in the head of its card. */
  main?: (args: JsonRecord) => string;
  /** The call. */
  input?: (args: JsonRecord) => View[];
  /** Its result. */
  output?: (data: unknown) => View[];
  /** One line in the status panel: of a call, then of its successful result. */
  state?: (args: JsonRecord, data?: unknown) => string;
  /** What a task is told of it when it goes on without an archive. */
  done?: (args: JsonRecord, data: unknown) => string;
}

export type View =
  | { line: string; tone?: 'ok' | 'warn' | 'fail' }
  | { code: string; language: string; numbered?: true }
  | { before: string; after: string } // side by side
  | { hits: { file: string; line?: number; text: string }[] };

/** What the user reads for a tool's name; tools of others keep theirs. */
export const toolLabel = (name: string): string => getToolMeta(name)?.label ?? name;
