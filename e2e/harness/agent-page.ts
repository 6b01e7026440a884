import type { AgentRunRequest, AgentRunResult } from '../../src/shell/bridge/shared/types';
import { apiConfigOf } from '../../testing/agent-run';
import type { ModelServer } from '../../testing/servers/chat-model';
import type { App } from './app';

export interface ShownCard {
  tool: string;
  risk: string;
  args: Record<string, unknown>;
  /** Of an MCP tool, as the user named it. */
  server?: string;
}

/** Starts a task as the Agent page does. Cards are allowed, but for those with the word `refuse` in their arguments. */
export function runTask(
  { page }: App,
  server: ModelServer,
  task: Partial<AgentRunRequest> & Pick<AgentRunRequest, 'workDir' | 'prompt' | 'startMessageId'>,
  refuse = '\0',
): Promise<{ result: AgentRunResult; cards: ShownCard[] }> {
  const request = { apiConfig: apiConfigOf(server), requireConfirmWrite: true, requireConfirmExec: true, ...task };
  return page.evaluate(
    async ([asked, refused]) => {
      const { ipc } = window.lorwen;
      const cards: ShownCard[] = [];
      const known = new Set<string>();
      const stop = ipc.on('agent-progress', (event) => {
        if (event.type !== 'confirm_request' || event.taskId !== asked.startMessageId) return;
        // An open card is told again when the Agent page comes up, which may be just now.
        if (known.has(event.confirmId)) return;
        known.add(event.confirmId);
        const { toolName: tool, riskLevel: risk, args, server } = event;
        cards.push({ tool, risk, args, ...(server && { server }) });
        const confirmed = !JSON.stringify(event.args).includes(refused);
        void ipc.invoke('agent-confirm-response', { confirmId: event.confirmId, confirmed });
      });
      const result = (await ipc.invoke('agent-run', asked)) as AgentRunResult;
      stop();
      return { result, cards };
    },
    [request, refuse] as const,
  );
}

/** `replaced`: files that get their old version although somebody else may have written in them. */
export const rewind = ({ page }: App, messageId: string, replaced: string[] = []) =>
  page.evaluate(([id, files]) => window.lorwen.ipc.invoke('agent-rewind-files', id, files), [
    messageId,
    replaced,
  ] as const);
