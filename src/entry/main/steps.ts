import { registerMcpSettings } from '../../agent/mcp/main/register';
import { registerMemory } from '../../agent/memory/main/register';
import { registerSchedule } from '../../agent/schedule/main/register';
import { registerSecurity } from '../../agent/security/main/register';
import { registerWorkspaceTrust } from '../../agent/security/main/workspace-trust';
import { registerSkills } from '../../agent/skills/main/register';
import { seedGuidelines } from '../../agent/tasks/main/guidelines';
import { registerAgentTasks } from '../../agent/tasks/main/register';
import { registerBrowser } from '../../agent/tools/browser/main/register';
import { registerCodingCli } from '../../agent/tools/code/main/claude/register';
import { registerWeb } from '../../agent/tools/web/main/register';
import { registerFilePanel } from '../../agent/workbench/main/register';
import { registerPersona } from '../../chat/context/main/persona-file';
import { registerModelCalls } from '../../chat/models/main/register';
import { registerFloatWindow } from '../../companion/float-window/main/register';
import { registerPhoneSync } from '../../desk/phone-sync/main/register';
import { registerPictures } from '../../desk/work-mode/main/register';
import { registerBackups } from '../../shell/backup/main/register';
import { registerMusic, seedBuiltinBgm } from '../../shell/settings/main/music';
import { registerProxy } from '../../shell/settings/main/proxy';
import { registerSystemChannels } from '../../shell/settings/main/system';
import type { StartStep } from '../../shell/start/main/steps';
import { registerStore } from '../../shell/store/main/register';
import { registerUpdates } from '../../shell/updates/main/register';
import { registerFileChannels } from '../../shell/windows/main/files';
import { createWindow, registerMainWindow } from '../../shell/windows/main/main-window';
import { createTray } from '../../shell/windows/main/tray';

/** What the main process starts, in this order. */
export const START_STEPS: readonly StartStep[] = [
  // What was being replaced when the last run ended is put right before anybody reads it.
  { name: '数据备份', run: registerBackups },
  { name: '网络代理', run: registerProxy },
  { name: '思维链图片协议', run: registerPictures },
  { name: '主窗口', run: createWindow },
  // Its threads take longest.
  { name: '数据存储', run: registerStore },
  { name: '窗口管理', run: registerMainWindow },
  { name: '托盘', run: createTray },
  { name: '桌面浮标', run: registerFloatWindow },
  { name: '自动更新', run: registerUpdates },
  { name: '背景音乐', run: registerMusic },
  { name: '内置曲目', run: seedBuiltinBgm },
  { name: 'Agent 准则', run: seedGuidelines },
  { name: '超级工具', run: registerCodingCli },
  { name: '技能库', run: registerSkills },
  { name: '应用信息', run: registerSystemChannels },
  { name: '安全中心', run: registerSecurity },
  { name: '工作区信任', run: registerWorkspaceTrust },
  { name: 'Agent 文件栏', run: registerFilePanel },
  { name: 'Agent 任务', run: registerAgentTasks },
  { name: '网络搜索与网页', run: registerWeb },
  { name: 'Agent 浏览器', run: registerBrowser },
  { name: 'Agent 记忆', run: registerMemory },
  { name: '手机同步', run: registerPhoneSync },
  { name: '模型服务', run: registerModelCalls },
  { name: '人格文件', run: registerPersona },
  { name: '定时任务', run: registerSchedule },
  { name: '文件对话框', run: registerFileChannels },
  { name: 'MCP 设置', run: registerMcpSettings },
];
