/*
 * Lets the user choose which model the open conversation uses and whether it thinks first. The
 * choice is stored in the conversation's session as a preset id and a thinking override; without a
 * preset id the main model applies. Clicks and `changeModel` write to the store, and its change
 * events run `showChoices`, which draws the controls anew from stored state. Nothing here keeps a
 * copy of the choice.
 */
import { cutText } from '../../../../base/data/shared/text';
import { byId, onClick, setText } from '../../../../base/dom/page/elements';
import { namesIn } from '../../../../chat/models/shared/model-list';
import { normalizeModelName } from '../../../../chat/models/shared/model-names';
import {
  type ActiveModelConfig,
  findPreset,
  isPresetComplete,
  normalizePresets,
  resolveActiveConfig,
  resolveThinking,
  type ThinkingState,
} from '../../../../chat/models/shared/presets';
import { modules } from '../../../../shell/modules/page/modules';
import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { AiConfig } from '../../../../shell/store/shared/records';
import { type MenuRow, showItemMenu } from '../../../../shell/ui/page/item-menu';
import { showToast } from '../../../../shell/ui/page/toast';
import { conversation } from '../conversations/conversation';
import { changeSession, getSessions } from '../conversations/sessions';
import { tasks } from '../tasks/running-tasks';

const SHOWN_NAME = 20;

/**
 * undefined as long as the open conversation has no stored session; readers then fall back to the
 * main model, and `isRefused` turns changes down.
 */
const session = () => getSessions()[conversation.id];
const main = () => Store.load('aiConfig') ?? null;

/** The model that the conversation uses. */
export const activeModel = (): ActiveModelConfig =>
  resolveActiveConfig(main(), Store.load('aiModelPresets'), session()?.modelPresetId ?? null);

/**
 * Resolved from the active model, the main configuration and the session's override, where null
 * means that the session has none.
 */
const thinking = (): ThinkingState => resolveThinking(activeModel(), main(), session()?.thinkingOverride ?? null);

export function initModelChoice(): void {
  const pill = byId('agent-model-pill')!;
  pill.addEventListener('click', () => showItemMenu(pill, presetRows, 'agent-model-pill-menu'));
  onClick('agent-thinking-toggle', toggleThinking);
  for (const key of ['aiConfig', 'aiModelPresets', 'agentSessions'] as const) Store.on(key, showChoices);
  conversation.onOpen.add(showChoices);
  // The pill is disabled while a task runs, so it has to be drawn again when tasks change.
  tasks.onChange.add(showChoices);
  showChoices();
}

function showChoices(): void {
  const pill = byId('agent-model-pill', HTMLButtonElement)!;
  const { source, presetName, model } = activeModel();
  const isPreset = source === 'preset';
  const name = presetName || model;
  setText('agent-model-pill-label', isPreset ? name : '主模型');
  pill.classList.toggle('on', isPreset);
  pill.disabled = tasks.isRunning;
  pill.title = isPreset
    ? `当前会话使用预置模型「${name}」（点击切换；新会话回到主模型）`
    : `当前会话使用主模型 ${model || '（未配置）'}（点击可切换预置模型）`;
  // Comes after the usual title, to replace it with the reason why the pill can't be clicked.
  if (pill.disabled) pill.title = '任务进行中，完成后可切换模型';
  showThinking();
}

function showThinking(): void {
  const toggle = byId('agent-thinking-toggle', HTMLButtonElement)!;
  const { meta, supported } = thinking();
  // Without `meta` the model declares no thinking, so there is nothing to switch; the title set
  // last says so.
  toggle.disabled = !meta;
  toggle.classList.toggle('on', supported);
  toggle.setAttribute('aria-pressed', String(supported));
  toggle.title = supported
    ? '思考已开启（点击关闭）。本会话走推理模型，回复前会显示思考过程'
    : '思考已关闭（点击开启）。开启后回复带可折叠思考过程，首字会稍慢';
  if (!meta) toggle.title = '当前模型供应商未声明支持思考';
}

/** Without the copy of the main model. */
const listedPresets = () => normalizePresets(Store.load('aiModelPresets')).filter(({ isSeed }) => !isSeed);

function presetRows(): MenuRow[] {
  const chosen = session()?.modelPresetId;
  const presets = listedPresets();
  // A single disabled row, so that the menu explains itself instead of opening empty.
  if (presets.length === 0) return [{ label: '在 设置 → 模型连接 添加模型后可在此切换', disabled: true, act() {} }];
  return presets.map((preset) => {
    const checked = preset.id === chosen;
    const disabled = !isPresetComplete(preset);
    const title = disabled
      ? '该预置配置不完整（缺 Key 或地址），请在设置页补全'
      : checked
        ? '当前使用此模型，再次点击切回主模型'
        : undefined;
    // A click on the checked row passes undefined, which takes the conversation back to the main
    // model.
    return { label: preset.name, checked, disabled, title, act: () => choosePreset(checked ? undefined : preset.id) };
  });
}

/** While tasks run, and before there is a conversation, nothing is chosen; the user is told. */
function isRefused(what: string, how: string): boolean {
  // The lock is tested first, so a running task is the reason given even if the session is missing
  // as well.
  const refusal = tasks.isLocked
    ? `任务进行中，请完成后再${what}`
    : session()
      ? ''
      : `当前会话不可${how}，请先新建会话`;
  if (refusal) showToast(refusal, 'warning');
  return refusal !== '';
}

/** undefined: the main model. */
function choosePreset(modelPresetId: string | undefined): void {
  if (isRefused('切换模型', '切换')) return;
  // The preset may have been deleted since the menu was opened; the message then uses a general
  // word for it.
  const name = modelPresetId && findPreset(Store.load('aiModelPresets'), modelPresetId)?.name;
  const done = modelPresetId ? `本会话已切换：${name || '预置模型'}` : '本会话已切回主模型';
  changeSession(conversation.id, { modelPresetId }, () => showToast(done));
}

/**
 * The conversation goes on with the model of this name: with one of the list, else with the main model, which then has it
 * for the chat, too. false: refused, and the user was told.
 */
export async function changeModel(name: string): Promise<boolean> {
  const isMeant = (known: string): boolean => known.toLowerCase() === name.toLowerCase();
  // The first complete preset wins, matched by its own name or its model's, ignoring case. An
  // incomplete one is passed over, and the name is then tried for the main model.
  const preset = listedPresets().find((one) => isPresetComplete(one) && (isMeant(one.name) || isMeant(one.model)));
  const chosen = session()?.modelPresetId;
  // Asked only if the session's choice would change. If no preset matches and none is chosen, both
  // sides are undefined, and the main model can be renamed even during a task.
  if (preset?.id !== chosen && isRefused('切换模型', '切换')) return false;
  if (!preset && !(await isModelName(name))) {
    showToast(`没有叫「${cutText(name, SHOWN_NAME, '…')}」的模型，没有切换`, 'warning');
    return false;
  }
  // The main model is saved before the session lets go of its preset. If saving fails, the session
  // stays as it was. The spread keeps the other settings of the configuration.
  if (!preset && !(await keep({ aiConfig: { ...main(), model: name } as AiConfig }))) return false;
  // If the choice is already right, nothing is written to the session and the answer is true.
  return preset?.id === chosen || changeSession(conversation.id, { modelPresetId: preset?.id });
}

/** One word can be the name of a new model. Whatever else is typed is one only when the service has it. */
async function isModelName(name: string): Promise<boolean> {
  // The range from ! to ~ is visible ASCII without the space: "my-model-2" passes at once, while
  // "my model" goes on to the question below unless normalizing joins it.
  if (/^[!-~]+$/.test(normalizeModelName(name))) return true;
  // Asks with the main configuration, not the session's preset, because the main model is what
  // would get the name. No module, no answer or an answer without a body counts as no.
  const answer = await modules.askService?.({ about: 'names', endpoint: resolveActiveConfig(main(), null, null) });
  return !!answer && 'body' in answer && namesIn(answer.body).includes(name);
}

function toggleThinking(): void {
  const { meta, enabled } = thinking();
  if (!meta || isRefused('切换思考模式', '设置')) return;
  // `enabled` is the state before the click, so the message names the opposite, as does the
  // override below.
  const done = `本会话思考已${enabled ? '关闭' : '开启'}`;
  changeSession(conversation.id, { thinkingOverride: !enabled }, () => showToast(done));
}
