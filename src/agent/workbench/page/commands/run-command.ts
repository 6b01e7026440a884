/*
 * Runs the slash commands of the Agent page. runCommand echoes the input, looks its command up in
 * a table and returns the text that should remain for the user. Some commands act at once;
 * "/review" and "/init" merely put a task into the box, which the user still has to send.
 * beginsWithFolder tells apart texts that start with a slash because they name a place.
 */
import { getProvider, inferProviderFromBaseUrl } from '../../../../chat/models/shared/providers';
import { bridge } from '../../../../shell/bridge/page/bridge';
import { modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import { suggestText } from '../../../../shell/ui/page/conversation/box-text';
import { GRANT_NAMES, ONE_CLICK } from '../../../loop/shared/grants';
import { type AutonomyLevel, autonomyLevel } from '../../../shared/agent-settings';
import { helpText, readCommand, startsWithCommand } from '../../shared/commands';
import { composer } from '../composer/input-box';
import { activeModel, changeModel } from '../composer/model-choice';
import { grants } from '../confirm/grants';
import { toggleGrants } from '../confirm/one-click';
import { conversation } from '../conversations/conversation';
import { clearSession, startNewSession } from '../conversations/sessions';
import { showCommandStatus } from '../transcript/status-bar';
import { selectWorkspace } from '../workspace/choose';
import { skillTask } from '../workspace/skills';
import { workspace } from '../workspace/workspace';
import { compact } from './compact';
import { showGuidelines } from './guidelines';
import { showStatus, showUsage } from './reports';

/**
 * Typed by AutonomyLevel, so a new level doesn't compile until it has a text here.
 */
const LEVELS: Record<AutonomyLevel, string> = {
  cautious: '谨慎（逐一确认，不开放批量授权）',
  normal: '常规（确认后执行，可批量授权）',
  auto: '自动（工作区内写入/执行免确认）',
};

const say = (text: string): unknown => conversation.say('system', text);

/** What runs at once on the page and never reaches the model. false: it was refused. */
const commands: Record<string, (words: string) => unknown> = {
  '/new': startNewSession,
  '/clear': clearSession,
  '/compact': compact,
  '/cost': showUsage,
  '/status': showStatus,
  '/model': async (name) => (name ? (await changeModel(name)) && say(`模型已切换为: ${name}`) : sayModel()),
  '/help': () => say(helpText()),
  '/review': (words) => {
    // Words after the command narrow the review, so "all code" is said only without them; fillIn
    // appends them.
    const what = words ? '审查当前工作区的代码' : '审查当前工作区的所有代码';
    fillIn(`${what}，找出潜在的 bug、安全问题和改进建议`, words, '已填入审查任务，发送即可开始。');
  },
  '/init': async (words) =>
    fillIn(
      `给这个工作区写一份 LORWEN.md。${await whatIsHere()}先看看里面是什么，再写：这里做什么、文件放哪、怎么命名、哪些事不能做。看不出来的不写`,
      words,
      '已填入初始化任务，发送即可创建 LORWEN.md。',
    ),
  '/memory': showGuidelines,
  '/permissions': sayPermissions,
  '/auth': changeGrants,
  '/workspace': selectWorkspace,
  '/skills': () => modules.AgentScope?.toggleSkillsSidebar?.(),
};
/**
 * These put their words to use, so runCommand must not give them back. A new command that reads
 * its words belongs here too.
 */
const USING_WORDS = ['/model', '/review', '/init'];

/** A skill of the same name goes before a command. */
export const isCommand = (text: string): boolean => startsWithCommand(text) && !skillTask(text);

/**
 * hasOwn keeps out what objects inherit, such as "constructor".
 */
export const isKnown = (text: string): boolean => Object.hasOwn(commands, readCommand(text).cmd);

/** "/tmp 里有什么" and "/tmp里有什么" name a place, and so does "/src 里有什么" where the workspace has one. */
export async function beginsWithFolder(text: string): Promise<boolean> {
  // For "/tmp里有什么" the first pattern takes the whole text, while the second stops at "/tmp",
  // because \w covers no Chinese characters. Both are tried.
  const names = [/^\S+/, /^\/[\w-]+/].flatMap((name) => name.exec(text) ?? []);
  // The dot makes a place in the workspace of it: "/src" is also looked up as "./src".
  const links = names.flatMap((name) => [name, `.${name}`]);
  const mentions = { folder: workspace.path, changed: [], links, codes: [], texts: [] };
  // Asked as links, since these may be folders without a closing slash. If the call fails, the
  // text counts as naming no folder.
  const found = await bridge!.ipc.invoke('agent-named-files', mentions).catch(() => null);
  return !!found?.links.some((path) => path !== null);
}

/** Gives what the user still wants to say: all of a command that was refused, and the words that one has no use for. */
export async function runCommand(text: string): Promise<string> {
  const { cmd, words, below } = readCommand(text);
  // Said before the command runs, so that the echo stands above its output.
  say(`> ${text}`);
  if (!isKnown(text)) {
    say(`未知命令: ${cmd}。输入 /help 查看可用命令。`);
    return text;
  }
  // Only a strict false is a refusal, as when "/compact" meets a running task. Most commands
  // return nothing, and that counts as done.
  const isRefused = (await commands[cmd]!(words)) === false;
  if (isRefused) return text;
  showCommandStatus(`命令 ${cmd} 已执行`);
  // "/cost abc" gives "abc" back, as the report has no use for it; after "/review abc" it is
  // already part of the task, and `below` alone returns.
  return USING_WORDS.includes(cmd) ? below : words || below;
}

const SHOWN_NAMES = 10;

/** Models that don't look would write of the folders that most projects have. */
async function whatIsHere(): Promise<string> {
  // No workspace and a failed listing both end as an empty list, so "/init" still works, without
  // the names.
  const entries = workspace.path ? await bridge!.ipc.invoke('agent-list-files', workspace.path).catch(() => []) : [];
  const names = entries.slice(0, SHOWN_NAMES).map(({ name }) => `「${name}」`);
  // Of 12 entries, 10 are named and "等" says that there are more; with 10 or fewer it is left out.
  // An empty result lets the task's sentence read on without a gap.
  return names.length > 0 ? `这里有${names.join('')}${entries.length > names.length ? '等' : ''}，` : '';
}

function sayModel(): void {
  const { model, baseUrl } = activeModel();
  // A provider that isn't known, or has no hint, just leaves the example out.
  const hint = getProvider(inferProviderFromBaseUrl(baseUrl))?.modelHint;
  say(`当前模型: ${model || '未配置'}\n切换: /model <模型名>${hint ? `，比如 ${hint}` : ''}`);
}

function fillIn(task: string, words: string, line: string): void {
  say(line);
  // Suggests the text and sends nothing, so the user can still change it.
  suggestText(composer.box, words ? `${task}。${words}` : task);
}

function sayPermissions(): void {
  const servers = grants.serverNames.map((name) => `MCP 服务器 ${name}`);
  // Lists the one-click categories that are granted now, in the order of ONE_CLICK; the servers
  // follow.
  const own = ONE_CLICK.filter((category) => grants.all[category]).map((category) => GRANT_NAMES[category]);
  const granted = [...own, ...servers].join('、');
  say(
    [
      `Agent 自主性: ${LEVELS[autonomyLevel(Store.load('agentConfig'))]}`,
      `本次会话已授权: ${granted || '无'}`,
      '说明: 删除文件、覆盖核心文件、危险命令、工作区外的操作任何档位都会先确认',
      '修改: 设置 → 运行设置 → Agent 自主性',
    ].join('\n'),
  );
}

async function changeGrants(): Promise<void> {
  const level = autonomyLevel(Store.load('agentConfig'));
  // In automatic mode nothing is toggled, as grants would have no effect. Cautious mode refuses to
  // switch one-click on, but one that is already on passes through to toggleGrants and can be
  // withdrawn.
  if (level === 'auto')
    say('已是自动模式：工作区内的写入和执行本来就自动执行，授权不起作用（设置 → 运行设置 → Agent 自主性 可切换档位）');
  else if (level === 'cautious' && !grants.isOneClick)
    say('谨慎模式下所有操作逐一确认，如需批量授权请改为「常规」档（设置 → 运行设置 → Agent 自主性）');
  else if (await toggleGrants()) say('已开启一键授权：本次会话非高危写入/执行将自动批准。');
  else say('已取消一键授权。');
}
