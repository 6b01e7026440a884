import { PinMemoryTool, UnpinMemoryTool } from '../../memory/main/conveyor/pin-tools';
import { RecallExperienceTool, RecordExperienceTool } from '../../memory/main/experience/experience-tools';
import { SearchMemoryTool } from '../../memory/main/facts/search-memory-tool';
import { ReadMemoryTool } from '../../memory/main/workspace/read-memory-tool';
import { BrowserTool } from '../../tools/browser/main/browser-tool';
import type { Tool } from '../../tools/main/tool';
import { TerminalTool } from '../../tools/shell/main/terminal-tool';
import { CurrentStatusTool } from '../../tools/task/main/current-status-tool';
import { NotifyTool } from '../../tools/task/main/notify-tool';
import { TodoWriteTool } from '../../tools/task/main/todo-write-tool';
import { WorkflowTool } from '../../tools/task/main/workflow/workflow-tool';

/** What every run can do, whatever tools it is given; in the order in which the model sees them. */
export const OWN_TOOLS: readonly (new () => Tool)[] = [
  ReadMemoryTool,
  TodoWriteTool,
  NotifyTool,
  CurrentStatusTool,
  PinMemoryTool,
  UnpinMemoryTool,
  SearchMemoryTool,
  RecordExperienceTool,
  RecallExperienceTool,
  TerminalTool,
  BrowserTool,
  WorkflowTool,
];
