/*
 * Drives the browser tool as a single task would, with one abort signal for all its actions, by
 * which the manager is also asked for the task's address; `end` aborts it.
 */
import type { BrowserManager } from '../../src/agent/tools/browser/main/browser-manager';
import { BrowserTool } from '../../src/agent/tools/browser/main/browser-tool';
import type { ToolContext } from '../../src/agent/tools/main/context';
import type { JsonRecord } from '../../src/base/data/shared/objects';

/** A task of its own that drives the browser. */
export function browserTask(manager: BrowserManager, context = {} as ToolContext) {
  const end = new AbortController();
  const tool = new BrowserTool(manager);
  const act = async (action: string, args: JsonRecord = {}) => {
    // The signal comes last, so one in the given context is replaced.
    const result = await tool.call({ action, ...args }, { ...context, abortSignal: end.signal });
    const data = (result.data ?? {}) as { url: string; title: string; text: string; path: string; value: string };
    return { ...result, ...data };
  };
  const address = () => manager.addressFor(end.signal);
  return { act, address, end: () => end.abort() };
}
