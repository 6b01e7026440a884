import { isRecord, type JsonRecord, mapStrings, recordOf } from '../../../base/data/shared/objects';
import { linesOf } from '../../../base/data/shared/text';
import type {
  AgentProgressEvent,
  FolderContent,
  GrantCategory,
  ReplacedFile,
} from '../../../shell/bridge/shared/types';
import type { CronJob } from '../../../shell/store/shared/records';
import { GRANT_NAMES, isGrantCategory } from '../../loop/shared/grants';
import { describeJob } from '../../schedule/shared/cron-format';
import { promptOf } from '../../tools/shared/sub-task';
import { getToolMeta } from '../../tools/shared/tool-meta';
import type { AutonomyLevel } from './agent-settings';
import { asCommand, visibleLines, visibleName, visibleText } from './visible-text';

export type ConfirmRequest = Extract<AgentProgressEvent, { type: 'confirm_request' }>;

/** A line of what will happen; `sign` as in a diff. */
interface PreviewLine {
  sign: '+' | '-' | ' ';
  text: string;
}

/** What a card says of an operation before the user allows it. */
export interface Confirmation {
  look: 'write' | 'exec' | 'delete' | 'high';
  badge: string;
  title: string;
  /** Behind the title. */
  path: string;
  description: string;
  previewTitle: string;
  preview: PreviewLine[];
  /** Of a high risk, why. */
  warnings: string[];
  impact: string;
  action: string;
  /** In front of the action. */
  sign: '✓' | '✕';
  grant: { category: GrantCategory; label: string } | null;
}

const MAX_LINES = 30;
const MAX_EDIT_LINES = 12; // of each side

const CONSEQUENCES: Readonly<Record<string, string>> = {
  high_exec: '该命令可能破坏代码、修改系统配置或泄露密钥。',
  critical_write: '覆盖后可能影响应用启动或安全策略。',
  external: '子代理执行危险操作时会逐项向你确认，只读操作自动放行。请先确认任务描述完整无误。',
};
const RUNS = /^(bash|command|exec|high_exec)$/;
const DELETES = /^(file_)?delete$/;

/** `jobs` are the user's scheduled ones, which a call names by their ids. */
export function confirmationOf(
  asked: ConfirmRequest,
  level: AutonomyLevel,
  jobs: readonly CronJob[] = [],
): Confirmation {
  const request = { ...asked, category: kindOf(asked) };
  const { args, category, toolName, reason, agentId } = request;
  const isHigh = request.riskLevel === 'high';
  const badge = badgeOf(category, isHigh);
  const { preview, previewTitle, ...about } = contentOf(request, jobs);
  const consequence = CONSEQUENCES[category] ?? reason;
  // Why this call is asked about, where others of its tool wouldn't be.
  const isSpecial = !isHigh && reason !== '' && reason !== getToolMeta(toolName)?.reason;
  const description = isSpecial ? `${reason}。${about.description}` : about.description;
  return {
    ...mapStrings({ ...about, description }, visibleText),
    path: visibleName(about.path),
    // Nobody allows what they can't see.
    ...(preview.length > 0
      ? { previewTitle, preview }
      : { previewTitle: '全部参数', preview: argumentLines(args, about.path) }),
    look: DELETES.test(category) ? 'delete' : isHigh ? 'high' : RUNS.test(category) ? 'exec' : 'write',
    badge: agentId ? `子任务 · ${badge}` : badge,
    warnings: isHigh ? [...new Set([reason, consequence])].filter(Boolean).map(visibleText) : [],
    impact: impactOf(request),
    sign: DELETES.test(category) || (isHigh && !RUNS.test(category)) ? '✕' : '✓',
    action: DELETES.test(category) ? '删除' : category === 'critical_write' || request.replaced ? '覆盖' : '执行',
    grant: grantOf(request, level),
  };
}

/** Sub-agents and changes to jobs need the same yes as commands, but are none: allowing them must not allow those. */
function kindOf({ toolName, category }: ConfirmRequest): ConfirmRequest['category'] {
  const own = getToolMeta(toolName)?.category;
  return category === 'exec' && (own === 'external' || own === 'automation') ? own : category;
}

function badgeOf(category: string, isHigh: boolean): string {
  if (RUNS.test(category)) return '执行';
  if (DELETES.test(category)) return '删除';
  if (isHigh) return '高风险';
  return { external: '委派', automation: '定时', read: '读取', network: '联网', browser: '联网' }[category] ?? '写入';
}

type Content = Pick<Confirmation, 'title' | 'path' | 'description' | 'previewTitle' | 'preview'>;

function contentOf({ toolName, args, replaced, folder }: ConfirmRequest, jobs: readonly CronJob[]): Content {
  // Where a call names two, the one that its tool takes.
  const names = toolName.includes('delete') ? [args.path, args.file_path] : [args.file_path, args.path];
  const path = String(names.find(Boolean) ?? '?');
  const none = { previewTitle: '', preview: [] };
  switch (toolName) {
    case 'file_write': {
      const lines = typeof args.content === 'string' ? linesOf(args.content) : [];
      if (replaced) return { title: '覆盖文件', path, ...replacing(replaced, filledLines(args.content)) };
      if (lines.length === 0) return { title: '写入文件', path, description: '创建或覆盖文件内容', ...none };
      const description = `将写入 ${lines.length} 行内容到该文件`;
      return { title: '写入文件', path, description, previewTitle: '新增内容预览', preview: cut(lines, '+') };
    }
    case 'create_skill': {
      const name = String(args.skill_name ?? '?');
      if (replaced) return { title: '覆盖技能', path: name, ...replacing(replaced, filledLines(args.content)) };
      return { title: '创建技能', path: name, description: '会存进你的技能库', ...none };
    }
    case 'file_edit': {
      const [before, after] = [filledLines(args.old_string), filledLines(args.new_string)];
      if (!before.length || !after.length) return { title: '编辑文件', path, description: '修改文件内容', ...none };
      const description = `替换 ${before.length} 行 → ${after.length} 行`;
      return { title: '编辑文件', path, description, ...changes(before, after) };
    }
    case 'bash':
    case 'command': {
      const preview = inFull(String(args.command ?? '?'));
      const description = '运行终端命令，请确认内容无误';
      return { title: '执行命令', path: '', description, previewTitle: '命令预览', preview };
    }
    case 'file_read':
      return { title: '读取文件', path, description: '内容会发给模型', ...none };
    case 'file_delete':
    case 'delete':
      if (folder) return { title: '删除文件夹', path, ...goingWith(folder) };
      return { title: '删除文件', path, description: '请确认不再需要它', ...none };
    case 'run_subagent': {
      const tasks = Array.isArray(args.tasks) ? args.tasks.map(promptOf) : [args.prompt];
      const preview = tasks.flatMap((task, at) => inFull(`${tasks.length > 1 ? `${at + 1}. ` : ''}${task ?? ''}`));
      const description = '子代理会读写文件、查资料、跑测试，用不了终端';
      return { title: '分派子任务', path: '', description, previewTitle: '交给它们的事', preview };
    }
    case 'claude_code': {
      const { prompt, system_prompt, work_dir } = args;
      const preview = inFull([prompt, system_prompt].filter(Boolean).join('\n'));
      const description = 'Claude Code 会读写文件、运行命令';
      return { title: '交给超级工具', path: String(work_dir ?? ''), description, previewTitle: '交给它的事', preview };
    }
    case 'automation': {
      const job = args.action === 'delete' && jobs.find(({ id }) => id === args.jobId);
      if (job) return { title: '删除定时任务', path: job.name, description: '以后不会再执行它', ...none };
      if (args.action === 'create' && isRecord(args.job)) return plannedJob(args.job);
      return { title: '操作: 定时任务', path: '', description: '请确认是否执行', ...none };
    }
    default: {
      const description = typeof args.description === 'string' ? args.description : '请确认是否执行';
      return { title: `操作: ${toolName}`, path: '', description, ...none };
    }
  }
}

/** When and what, in words: nobody reads the time in a cron line, or in milliseconds. */
function plannedJob({ name, type, spec, executor, payload }: JsonRecord): Content {
  const given = String(spec ?? '?').trim();
  const isStored = type === 'cron' || /^\d+$/.test(given);
  const when = isStored ? describeJob({ type, spec: given } as CronJob) : given;
  const isNotice = executor === 'notify';
  const { title, body, prompt, workspace } = recordOf(payload);
  const words = isNotice ? [title, body] : [prompt, workspace && `文件夹：${workspace}`];
  return {
    title: '新建定时任务',
    path: String(name ?? '?'),
    description: `${when}，${isNotice ? '提醒你' : '让 Agent 自己去做'}`,
    previewTitle: isNotice ? '提醒的内容' : '交给它的事',
    preview: inFull(words.filter(Boolean).join('\n')),
  };
}

function replacing({ amount, before, after }: ReplacedFile, lines: readonly string[]): Omit<Content, 'title' | 'path'> {
  const what = lines.length > 0 ? `被新的 ${lines.length} 行整个替换` : '清空';
  const isSame = lines.length > 0 && !before && !after;
  const description = isSame ? `除了空行和换行，和原来的 ${amount}一样` : `原有内容（${amount}）会${what}`;
  return { description, ...changes(filledLines(before), filledLines(after)) };
}

function goingWith({ count, names }: FolderContent): Omit<Content, 'title' | 'path'> {
  const preview = names.map((name): PreviewLine => ({ sign: '-', text: visibleName(name) }));
  const more = (count ?? 0) - names.length;
  if (more > 0) preview.push({ sign: ' ', text: `… 还有 ${more} 个` });
  const files = count === null ? '非常多的文件' : ` ${count} 个文件`;
  const description = count === 0 ? '里面没有文件' : `里面的${files}会一起删除，请确认都不再需要`;
  return { description, previewTitle: '会删掉的文件', preview };
}

const filledLines = (text: unknown): string[] => (typeof text === 'string' && text ? linesOf(text) : []);

const changes = (before: string[], after: string[]): Pick<Content, 'previewTitle' | 'preview'> => ({
  previewTitle: '变更预览',
  preview: [...cut(before, '-', MAX_EDIT_LINES), ...cut(after, '+', MAX_EDIT_LINES)],
});

const signed = (text: string, sign: PreviewLine['sign']): PreviewLine[] =>
  visibleLines(text).map((line) => ({ sign, text: line }));

/** Each character counts in what is run. */
const inFull = (text: string): PreviewLine[] =>
  signed(text, ' ').map((line) => ({ ...line, text: asCommand(line.text) }));

function cut(lines: readonly string[], sign: PreviewLine['sign'], most = MAX_LINES): PreviewLine[] {
  const shown = lines.length > 0 ? signed(lines.slice(0, most).join('\n'), sign) : [];
  if (lines.length <= most) return shown;
  return [...shown, { sign: ' ', text: `... 共 ${lines.length} 行，仅显示前 ${most} 行` }];
}

/** All of them: in a list of what will be installed the last one counts as much as the first. */
const argumentLines = (args: JsonRecord, path: string): PreviewLine[] =>
  Object.values(args).every((value) => value === path) ? [] : inFull(JSON.stringify(args, null, 2));

function impactOf({ toolName, category, args }: ConfirmRequest): string {
  const writes = category === 'write' || category === 'critical_write';
  if (writes && typeof args.content === 'string') return `写入 ${linesOf(args.content).length} 行`;
  return RUNS.test(category) && toolName !== 'browser' ? '终端命令' : '';
}

function grantOf({ category, riskLevel, server }: ConfirmRequest, level: AutonomyLevel): Confirmation['grant'] {
  if (level === 'cautious' || !isGrantCategory(category)) return null;
  if (category === 'write' || category === 'exec' || category === 'browser')
    return riskLevel === 'high' ? null : { category, label: `本次会话均允许${GRANT_NAMES[category]}` };
  return { category, label: visibleText(`本次会话均允许 ${server ?? category.slice('mcp:'.length)} 的 MCP 工具`) };
}
