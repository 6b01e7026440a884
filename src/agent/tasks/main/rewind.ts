/*
 * Rewinds files to the state before a given message, without a task having to run. It builds a
 * short-lived runtime around the recorded file history and lets that do the work. Every failure
 * comes back as a result with `success` false, so callers need no catch.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import type { MainContext } from '../../../shell/start/main/context';
import { AgentRuntime } from '../../loop/main/agent-runtime';
import { fileHistoryOf } from '../../loop/main/file-history';

type Rewound = Awaited<ReturnType<AgentRuntime['rewindFiles']>>;

/**
 * Fills the options the runtime asks for; rewinding names no model.
 */
const NO_MODEL = { baseUrl: '', apiKey: '', model: '', utilityModel: null };
const NO_THINKING = { thinkingEnabled: false, thinkingProvider: '', qwenWebSearch: false };

/** Gives the files back that a task and the later ones of its conversation have changed, wherever they worked. */
export async function rewindFiles(context: MainContext, messageId: string): Promise<Rewound> {
  const refuse = (error: string): Rewound => ({ success: false, error, filesChanged: [] });
  try {
    // Only the first recorded workspace is used, as the runtime wants one folder; an empty history
    // is refused here.
    const [workDir] = Object.keys(fileHistoryOf(context).data.workspaces);
    if (!workDir) return refuse('没有可用的文件快照历史或工作区信息');
    const runtime = new AgentRuntime(context, {
      apiConfig: { ...NO_MODEL, ...NO_THINKING },
      workDir,
      toolRegistry: { getAllAPIFormat: () => [], execute: async () => ({ success: false }) },
    });
    // Awaited here so that a rejection is logged and turned into a refusal.
    return await runtime.rewindFiles(messageId);
  } catch (error) {
    context.log.error('[agent-rewind-files] 文件回退失败:', error);
    return refuse(errorMessage(error));
  }
}
