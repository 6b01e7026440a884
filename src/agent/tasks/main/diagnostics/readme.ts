/**
 * Builds the Chinese readme text for a diagnostics package. The caller hands in the environment
 * and the names of the packed logs; the export mode picks one of two member lists, which goes
 * between a header and a closing note on masking. Nothing is read or written here: the text comes
 * back as one string joined by line feeds.
 */
export interface Environment {
  appVersion: string;
  electron: string | null;
  node: string;
  platform: string;
  arch: string;
  packaged: boolean;
  model: string | null;
  workDir: string | null;
  hasClaudeCode: boolean;
  exportedAt: string; // ISO
  exportMode: 'selected' | 'all';
  exportTasks: { taskId: string; ts: number | null; prompt: string }[];
  exportTimelineCount?: number;
}

const STATE = '  agent-state.json Agent 状态快照（MCP 配置打码全景/注册工具表/模型端点/代理/自主档位/会话授权）';
const STATS = '  perfStats.json 本次任务统计（调用数/错误数/工具耗时/token）';

/**
 * Keyed by the values of `exportMode`, so a new mode needs its list here before `readmeText` can
 * spread it.
 */
const MEMBERS = {
  selected: [
    '包含文件（按任务勾选模式）:',
    '  env.json         环境信息（版本/平台/模型/所选任务清单等）',
    STATE,
    '  sessions.json    当前会话对话与工具执行流',
    STATS,
    '  tasks-*.jsonl    所选任务的专属时间线（每行一个进度事件，保留 30 天）',
    '  main.log 主进程日志按所选任务时段切片（时段内含无任务号的关键行，如 MCP 连接失败）',
  ],
  all: [
    '包含文件:',
    '  env.json         环境信息（版本/平台/模型/工作区等）',
    STATE,
    '  sessions.json    对话与工具执行流（含工具参数与输出，用户已授权原样保留）',
    STATS,
    '  main.log 主进程日志全量（agent.log，错误与执行轨迹）',
    '  agent.log.1 等 轮转的旧日志（若存在，5MB 轮转产生）',
  ],
};

/** What a package holds, for whoever opens it. */
export function readmeText(environment: Environment, packedLogs: readonly string[]): string {
  const { exportedAt, appVersion, packaged, platform, arch, exportMode, exportTasks } = environment;
  return [
    'Lorwen Agent 诊断日志',
    `导出时间: ${exportedAt}`,
    `应用版本: ${appVersion} (packaged=${packaged})`,
    `平台: ${platform}/${arch}`,
    `导出模式: ${exportMode}${exportMode === 'selected' ? `（${exportTasks.length} 条任务）` : '（完整日志）'}`,
    `已打包日志文件: ${packedLogs.join(', ')}`,
    '',
    ...MEMBERS[exportMode],
    '',
    '脱敏说明: 仅 API Key（sk-xxx）/Bearer token 打码，其余数据按用户授权原样保留以便定位。',
  ].join('\n');
}
