/*
 * Builds the request that a task is run with, from the stored settings, the open conversation and
 * the permissions granted so far. The model's configuration is settled first, because the length
 * of the history and the pictures in it depend on the model. Settings are read anew at each call,
 * so a change counts from the next request on. Whatever is missing or malformed in the model's
 * configuration is thrown as an error whose message is written for the user.
 */
import { isRecord } from '../../../../base/data/shared/objects';
import { isLocalAddress } from '../../../../chat/models/shared/address';
import { contextWindow } from '../../../../chat/models/shared/context-window';
import { DEFAULT_MODEL } from '../../../../chat/models/shared/model-names';
import { resolveActiveConfig, resolveThinking } from '../../../../chat/models/shared/presets';
import type { AgentApiConfig, AgentRunRequest } from '../../../../shell/bridge/shared/types';
import { modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import type { AgentHistoryMessage, AgentProcessEntry, SentPictures } from '../../../../shell/store/shared/records';
import { agentSettings } from '../../../shared/agent-settings';
import { historyFor } from '../../shared/history';
import { grants } from '../confirm/grants';
import { conversation } from '../conversations/conversation';
import { getSessions } from '../conversations/sessions';
import { seesPictures } from './pictures';
import type { Task } from './task';

const MAX_MODEL_NAME = 50;

/** What only the start of a task knows of its request. */
export type Asked = Pick<AgentRunRequest, 'prompt' | 'images' | 'resume'> & { rule?: string };

/** Throws what the user has to put right. `busy`: the records of other tasks that run or wait. */
export function requestOf(
  { record, facts: { id, workspace } }: Task,
  { rule, ...asked }: Asked,
  busy: readonly AgentProcessEntry[],
): AgentRunRequest {
  const settings = agentSettings(Store.load('agentConfig'));
  // Throws before the history is put together if the model can't be used.
  const apiConfig = apiConfigOf(settings);
  const { maxTurns, systemPrompt, timeout, requireConfirmWrite, requireConfirmExec } = settings;
  // `rule` was taken out of `asked` above, so it reaches the request only as the last part of the
  // system prompt. Empty parts of that prompt are left out, and with none left it is `undefined`.
  // The timeout is multiplied: a setting of 300 goes out as 300000.
  return {
    ...asked,
    requireConfirmWrite,
    requireConfirmExec,
    sessionPermissions: grants.all,
    maxTurns,
    apiConfig,
    workDir: workspace,
    history: historyFor(conversation.entries, record, busy, contextWindow(apiConfig.model), picturesFor(apiConfig)),
    timeout: timeout * 1000,
    systemPrompt: [systemPrompt, modules.LorwenPet?.buildStateLine(), rule].filter(Boolean).join('\n\n') || undefined,
    hiddenSkills: Store.load('agentHiddenSkills', []),
    forceClaudeCode: Store.load('agentForceClaudeCode') === true,
    startMessageId: id,
    sessionId: conversation.id,
  };
}

/** Those that the model was shown, and those that it has described itself. */
function picturesFor(apiConfig: AgentApiConfig): (message: AgentHistoryMessage) => SentPictures['pictures'] {
  // Settled once for the whole request, then used for each message of the history.
  const sees = seesPictures(apiConfig);
  // Where the two texts differ, the message carries more than the user sees, such as a description
  // of its pictures, so a model that can't see gets none of them.
  return ({ timestamp, content, displayContent }) =>
    sees || content === displayContent ? conversation.picturesOf(timestamp) : [];
}

/** The model that the conversation has chosen. */
export function apiConfigOf({ qwenWebSearch } = agentSettings(Store.load('agentConfig'))): AgentApiConfig {
  const main = Store.load('aiConfig');
  // Needed even when the conversation has chosen a preset, as the main configuration is passed on
  // to both resolvers below.
  if (!isRecord(main)) throw new Error('请先在设置中配置 AI API（配置未找到）');
  // A conversation without an entry among the sessions has neither a preset nor an override of its
  // own.
  const { modelPresetId = null, thinkingOverride = null } = getSessions()[conversation.id] ?? {};
  const active = resolveActiveConfig(main, Store.load('aiModelPresets'), modelPresetId);
  const { baseUrl, apiKey, source } = active;
  // The main configuration may go without a key only if its address is local. A preset is asked
  // for its base URL alone, in the next check.
  if (source === 'main' && !(baseUrl && (apiKey || isLocalAddress(baseUrl))))
    throw new Error('请先在设置中配置 AI API（缺少 Base URL 或 API Key）');
  if (!baseUrl) throw new Error('预置模型配置不完整，请到设置页补全');
  if (!/^http/.test(baseUrl.trim())) throw new Error('Base URL 格式不正确，应以 http:// 或 https:// 开头');
  const model = active.model || DEFAULT_MODEL;
  const { length } = model.trim();
  // Measured without surrounding spaces: 50 characters pass, 51 are refused.
  if (length > MAX_MODEL_NAME) throw new Error(`模型名称异常（${length}字符），请检查设置中的模型名是否正确`);
  const thinking = resolveThinking(active, main, thinkingOverride);
  return {
    baseUrl,
    apiKey,
    model,
    thinkingEnabled: thinking.supported,
    thinkingProvider: thinking.provider,
    qwenWebSearch,
    utilityModel: modules.getAIUtilityModelConfig?.() ?? null,
  };
}
