import { readdir, stat, unlink } from 'node:fs/promises';
import { join } from 'node:path';
import { DAY_MS } from '../../../base/data/shared/dates';
import { appendLineSync } from '../../../base/files/main/atomic';
import type { AgentProgressEvent } from '../../../shell/bridge/shared/types';
import { maskSecrets } from '../../../shell/log/shared/sanitize';
import { isDateSure } from '../../../shell/recycle/main/expiry';
import type { MainContext } from '../../../shell/start/main/context';
import { ARCHIVE_END, getArchiveDir, sanitizeArchiveId, TIMELINE_END } from '../../main/archive';
import { readableArgs } from '../shared/tool-data';

const TIMELINE_RETENTION_DAYS = 30;
/** They come by the hundred, and `thinking` and `complete` hold their texts whole. */
const LEFT_OUT: ReadonlySet<AgentProgressEvent['type']> = new Set(['thinking_delta', 'reasoning_delta', 'api_waiting']);

/** Adds an event to the journal of its task. A failure never disturbs the task. */
export function appendToTimeline(context: Pick<MainContext, 'userData' | 'now'>, event: AgentProgressEvent): void {
  if (!event.taskId || LEFT_OUT.has(event.type)) return;
  try {
    const args = 'args' in event && { args: readableArgs(event.args) };
    const line = JSON.stringify(maskSecrets({ ...event, ...args, replaced: undefined, _ts: context.now().getTime() }));
    appendLineSync(join(getArchiveDir(context), sanitizeArchiveId(event.taskId) + TIMELINE_END), line);
  } catch {}
}

/** Deletes the journals that nothing was added to for thirty days. Never rejects. */
export async function cleanupOldTimelineFiles(
  context: Pick<MainContext, 'userData' | 'now' | 'log' | 'store'>,
): Promise<void> {
  if (!isDateSure(context)) return;
  const folder = getArchiveDir(context);
  const oldest = context.now().getTime() - TIMELINE_RETENTION_DAYS * DAY_MS;
  const names = await readdir(folder).catch(() => []);
  let deleted = 0;
  let freed = 0;
  for (const name of names.filter((name) => name.endsWith(TIMELINE_END) && !name.endsWith(ARCHIVE_END)))
    try {
      const path = join(folder, name);
      const { mtimeMs, size } = await stat(path);
      if (mtimeMs >= oldest) continue;
      await unlink(path);
      deleted++;
      freed += size;
    } catch {}
  if (deleted === 0) return;
  const freedKB = Math.round(freed / 1024);
  context.log.info('[main] 自动清理过期时间线文件', { deleted, freedKB, retentionDays: TIMELINE_RETENTION_DAYS });
}
