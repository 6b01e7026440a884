import type { Dirent } from 'node:fs';
import { relative, sep } from 'node:path';
import { walk } from '../../../../base/files/main/folder-entries';
import { isPathInside, meantPath } from '../../../../base/files/main/paths';
import { resolveRealPath } from '../../../../base/files/main/real-path';
import type { RulesData } from '../../../../shell/bridge/shared/types';
import { FileRights } from '../../../security/main/file-rights';
import { keepsLogin } from '../../../security/main/login-files';
import type { PathGuard, PathGuardOptions } from '../../../security/main/path-guard';
import { RuleEngine } from '../../../security/main/rules/rule-engine';
import { getRulesSnapshot } from '../../../security/main/security';
import type { FileOperation } from '../../../security/shared/path-denials';
import type { ToolContext } from '../../main/context';
import { guardedPath } from '../../main/guarded-path';

/** A folder to search, as it is sent to a worker. */
export interface SearchRoot {
  /** Its real path. */
  folder: string;
  /** How the user's paths begin below it: "src/" or, for the workspace itself, "". */
  prefix: string;
  guard: PathGuardOptions;
  rules: RulesData | null;
}

/** Throws what the model reads when the folder is out of bounds. */
export function searchRoot(context: ToolContext, path: string, guarded = guardedPath): SearchRoot {
  const { workDir, appDataDir } = context;
  const { resourcesPath } = process as { resourcesPath?: string };
  const folder = guarded(context, path, 'read');
  const home = resolveRealPath(workDir) ?? workDir;
  const named = meantPath(workDir, path);
  // The workspace may have been picked by a link, and the path not.
  const isReal = !isPathInside(named, workDir) && isPathInside(folder, home);
  const below = slashed(isReal ? relative(home, folder) : relative(workDir, named));
  return {
    folder,
    prefix: below && `${below}/`,
    guard: { workDir, appDataDir, resourcesDir: resourcesPath ?? null, silent: true },
    rules: getRulesSnapshot()?.getData() ?? null,
  };
}

export const slashed = (path: string): string => (sep === '/' ? path : path.replaceAll(sep, '/'));

const PASSED_FOLDERS: readonly string[] = ['node_modules', 'dist', 'build', 'target', '__pycache__'];

/** Dependencies, build results, caches and what version control keeps. */
export const isPassedFolder = ({ name }: Dirent): boolean => name.startsWith('.') || PASSED_FOLDERS.includes(name);

/** For the plainer walks, which pass over files by the same names. */
export const isPassedEntry = ({ name }: Pick<Dirent, 'name'>): boolean =>
  name.startsWith('.') || name === 'node_modules' || name === 'dist' || name === 'build';

interface ReadableOptions {
  guard: PathGuard;
  passesOver(entry: Dirent): boolean;
  /** Only the folder itself, not what lies in its folders. */
  isFlat?: boolean;
  /** What the folder holds, when that is known already. */
  entries?: Dirent[];
}

/** A walk that leaves out what nobody may read. */
export const walkReadable = (folder: string, { guard, passesOver, isFlat, entries }: ReadableOptions) =>
  walk(folder, {
    entries,
    enters: () => !isFlat,
    passesOver: ({ path, entry }) => passesOver(entry) || guard.isBlockedEntry(path, entry.isDirectory()),
  });

/** Whether a search leaves out what stands in a file: a login, or what the user's rules keep from the agent. */
export function denialCheck(
  { guard, rules }: Pick<SearchRoot, 'guard' | 'rules'>,
  operations: readonly FileOperation[] = ['read'],
): (path: string) => boolean {
  const rights = new FileRights(guard, rules && new RuleEngine(rules));
  // Whether it may write among the user's documents has been asked for the whole folder.
  return (path) =>
    keepsLogin(path) || operations.some((operation) => rights.isForbidden(path, [operation], operation === 'write'));
}

const MAX_NAMED = 5;

/** What a search says of files that it hasn't looked into, so that the model can ask for one of them; "" for none. */
function noteOnUnseen(names: readonly string[], about: string): string {
  if (names.length === 0) return '';
  const named = names.slice(0, MAX_NAMED).join('、') + (names.length > MAX_NAMED ? ' 等' : '');
  return `（另有 ${names.length} 个文件没有看：${named}。${about}）`;
}

export const noteOnWithheld = (names: readonly string[]): string =>
  noteOnUnseen(names, '里面可能有密钥，或者用户的安全规则要先问一声。需要哪一个，就指明它单独读');
export const noteOnDocuments = (names: readonly string[]): string =>
  noteOnUnseen(names, 'Word、Excel 和 PDF 里的文字搜不到，要用 file_read 打开看');
