import { createWriteStream, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { attempt } from '../../../../base/data/shared/attempt';
import { localDateStr } from '../../../../base/data/shared/dates';
import { errorMessage, recordOf, recordsOf } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import { moveFileSync } from '../../../../base/files/main/atomic';
import { withAside } from '../../../../base/files/main/unfinished';
import { runJob } from '../../../../base/process/main/jobs';
import type { InvokeChannels } from '../../../../shell/bridge/shared/channels';
import { notDone } from '../../../../shell/bridge/shared/failures';
import type { DiagnosticsRequest } from '../../../../shell/bridge/shared/types';
import { hideLogins } from '../../../../shell/log/shared/logins';
import type { MainContext } from '../../../../shell/start/main/context';
import { getArchiveDir } from '../../../main/archive';
import { getSensitiveGuard } from '../../../security/main/security';
import { newSessionMap } from '../../../security/shared/session-map';
import { detectClaudeCliAvailable } from '../../../tools/code/main/claude/find-claude';
import { slimSessionHistory } from '../../shared/tool-data';
import type { TaskHost } from '../task-host';
import type { Collected, CollectRequest } from './collect';
import { type Environment, readmeText } from './readme';
import { buildAgentStateSnapshot } from './state-snapshot';

type Outcome = ReturnType<InvokeChannels['agent-export-diagnostics']>;
type ChosenTask = Environment['exportTasks'][number];

let isExporting = false;

/** Packs what tells a developer why a task went wrong, and saves it where the user says. */
export async function exportDiagnostics(
  context: MainContext,
  host: TaskHost,
  request: DiagnosticsRequest,
): Promise<Outcome> {
  if (isExporting) return { success: false, error: '正在导出中，请稍候' };
  isExporting = true;
  try {
    const { files, environment } = await gather(context, host, recordOf(request) as unknown as DiagnosticsRequest);
    const path = await context.host.dialog.save({
      title: '导出诊断日志',
      defaultPath: `lorwen-agent-log-${localDateStr(context.now())}.zip`,
      filters: [{ name: 'ZIP', extensions: ['zip'] }],
    });
    if (!path) return { success: false, cancelled: true };
    return await save(context, path, files, environment);
  } catch (error) {
    return notDone(error);
  } finally {
    isExporting = false;
  }
}

type Files = Record<string, string>;

async function gather(
  context: MainContext,
  host: TaskHost,
  request: DiagnosticsRequest,
): Promise<{ files: Files; environment: Environment }> {
  const exportTasks = chosenTasks(request.exportTasks);
  const guard = getSensitiveGuard();
  const said = { history: slimSessionHistory(request.sessionHistory), stats: request.agentStats ?? {}, exportTasks };
  const masked = recordOf(guard ? await guard.maskForModel(said, newSessionMap()) : said);
  const collected = (await runJob('diagnostics', {
    sessionsDir: getArchiveDir(context),
    logsDir: join(context.userData, 'logs'),
    tasks: exportTasks.length > 0 ? exportTasks : null,
    now: context.now().getTime(),
    values: { 'sessions.json': masked.history, 'perfStats.json': masked.stats },
  } satisfies CollectRequest)) as Collected;
  const environment: Environment = {
    ...(await environmentOf(context, request.workDir ?? host.workDir)),
    model: request.model ?? null,
    exportMode: exportTasks.length > 0 ? 'selected' : 'all',
    exportTasks: recordsOf<ChosenTask>(masked.exportTasks),
    ...(exportTasks.length > 0 && { exportTimelineCount: collected.timelineCount }),
  };
  const tools = [...host.running.values()][0]?.runtime?.getToolContext().toolRegistry.tools.keys();
  const state = attempt('[main] agent-state 快照生成（不影响其余诊断内容）', () =>
    buildAgentStateSnapshot(context, request, tools ? [...tools] : null),
  );
  const files = {
    ...collected.files,
    ...(state && { 'agent-state.json': JSON.stringify(state, null, 2) }),
    'env.json': JSON.stringify(environment, null, 2),
    'README.txt': readmeText(environment, collected.packedLogs),
  };
  return { files, environment };
}

/** Only names that can't lead out of the folder. */
function chosenTasks(tasks: DiagnosticsRequest['exportTasks']): ChosenTask[] {
  return recordsOf<ChosenTask>(tasks)
    .filter(({ taskId }) => typeof taskId === 'string' && /^[\w.-]+$/.test(taskId) && !taskId.includes('..'))
    .map(({ taskId, ts, prompt }) => ({
      taskId,
      ts: typeof ts === 'number' ? ts : null,
      prompt: cutText(hideLogins(String(prompt ?? '')), 200),
    }));
}

async function environmentOf({ host, now }: MainContext, workDir: string | null) {
  return {
    appVersion: host.app.version,
    electron: process.versions.electron ?? null,
    node: process.versions.node,
    platform: process.platform,
    arch: process.arch,
    packaged: host.app.isPackaged,
    workDir,
    hasClaudeCode: await detectClaudeCliAvailable(),
    exportedAt: now().toISOString(),
  };
}

async function save(context: MainContext, path: string, files: Files, environment: Environment): Promise<Outcome> {
  const { log, host, userData } = context;
  try {
    await writeZip(path, files);
    host.system.reveal(path);
    return { success: true, path };
  } catch (error) {
    log.warn('[诊断] 打包失败，改存为文本:', errorMessage(error));
  }
  const text = path.replace(/\.zip$/i, '.txt');
  try {
    writeFileSync(text, fallbackText(userData, files, environment));
  } catch (error) {
    return { success: false, error: `打包 zip 失败且降级写入失败: ${errorMessage(error)}` };
  }
  host.system.reveal(text);
  return { success: true, path: text, fallback: true };
}

/** Takes the place of an older package only when it is whole. */
async function writeZip(path: string, files: Files): Promise<void> {
  const { ZipFile } = await import('yazl');
  const zip = new ZipFile();
  for (const [name, text] of Object.entries(files)) zip.addBuffer(Buffer.from(text), name);
  zip.end();
  await withAside(path, async (aside) => {
    await pipeline(zip.outputStream, createWriteStream(aside));
    moveFileSync(aside, path);
  });
}

function fallbackText(userData: string, files: Files, environment: Environment): string {
  return [
    '=== Lorwen Agent 诊断日志（降级单文件） ===',
    JSON.stringify(environment, null, 2),
    `\n=== 主进程日志(agent.log) ===\n${wholeLog(join(userData, 'logs/agent.log'))}`,
    `\n=== 任务统计 ===\n${files['perfStats.json']}`,
    `\n=== 会话历史 ===\n${files['sessions.json']}`,
  ].join('\n');
}

function wholeLog(path: string): string {
  try {
    return hideLogins(readFileSync(path, 'utf8'));
  } catch (error) {
    return `(读取失败: ${errorMessage(error)})`;
  }
}
