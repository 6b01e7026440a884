import type { Tool } from '../../tools/main/tool';
import { BashTool } from '../../tools/shell/main/bash-tool';

/** The tools of a task that the user started, in the order in which the model sees them. */
export const TASK_TOOLS: readonly (new () => Tool)[] = [BashTool];
