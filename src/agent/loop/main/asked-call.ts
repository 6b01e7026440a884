/*
 * Gathers what a confirmation card shows of a tool call: shortened arguments, the file or folder
 * it affects, its target and the host that receives data. `askedCall` looks up the tool and waits
 * for one helper after another; each helper resolves paths with `targetPaths` and gives undefined
 * for tools it has nothing to say about.
 */
import { relative } from 'node:path';
import type { JsonRecord } from '../../../base/data/shared/objects';
import { isPathInside } from '../../../base/files/main/paths';
import type { AskedCall, FolderContent, ReplacedFile } from '../../../shell/bridge/shared/types';
import type { ToolContext } from '../../tools/main/context';
import { targetPaths } from '../../tools/main/target-paths';
import { cutTexts } from './events';
import { folderContent } from './folder-content';
import { replacedFile } from './replaced-file';

/** What a card says of a call: its arguments, and what they don't tell. */
export async function askedCall(name: string, args: JsonRecord, context: ToolContext): Promise<AskedCall> {
  // An unregistered tool leaves `target` and `site` undefined. So does an address that can't be
  // parsed for `site`, since `new URL` would throw on it.
  const tool = context.toolRegistry.get(name);
  const address = (await tool?.receiver?.(context)) ?? '';
  return {
    args: cutTexts(args),
    replaced: await replacedBy(name, args, context),
    folder: await folderOf(name, args, context),
    paths: name === 'search_replace' ? await changedBy(name, args, context) : undefined,
    target: (await tool?.targetName?.(args, context)) || undefined,
    site: URL.canParse(address) ? new URL(address).host : undefined,
  };
}

async function changedBy(name: string, args: JsonRecord, context: ToolContext): Promise<string[]> {
  const { workDir } = context;
  const targets = await targetPaths(name, args, context);
  // Paths inside the working folder are shortened: with `/w`, `/w/src/a.ts` becomes `src/a.ts`.
  // Others stay whole, so that the user sees that they lie outside.
  return targets.map(({ path }) => (isPathInside(path, workDir) ? relative(workDir, path) : path));
}

async function replacedBy(name: string, args: JsonRecord, context: ToolContext): Promise<ReplacedFile | undefined> {
  if (name !== 'file_write' && name !== 'create_skill') return undefined;
  // `file_write` may name its file in either argument, and `file_path` wins unless it is empty.
  const place = name === 'file_write' ? { path: args.file_path || args.path } : args;
  const [target] = await targetPaths(name, place, context);
  // What can't be read is told by the tool.
  return target && replacedFile(target.path, String(args.content ?? '')).catch(() => undefined);
}

async function folderOf(name: string, args: JsonRecord, context: ToolContext): Promise<FolderContent | undefined> {
  if (name !== 'file_delete') return undefined;
  // Only the first target is described. A failure to read the folder leaves the field out, but a
  // failure to resolve the path is passed on.
  const [target] = await targetPaths(name, args, context);
  return target && folderContent(target.path).catch(() => undefined);
}
