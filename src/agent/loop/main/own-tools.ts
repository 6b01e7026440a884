import type { Tool } from '../../tools/main/tool';
import { TerminalTool } from '../../tools/shell/main/terminal-tool';

/** What every run can do, whatever tools it is given; in the order in which the model sees them. */
export const OWN_TOOLS: readonly (new () => Tool)[] = [TerminalTool];
