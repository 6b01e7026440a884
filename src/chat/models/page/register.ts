import { attempt } from '../../../base/data/shared/attempt';
import { publish } from '../../../shell/modules/page/modules';
import {
  findPreset,
  isPresetComplete,
  normalizePresets,
  resolveActiveConfig,
  resolveThinking,
} from '../shared/presets';
import { callAI, getAIConfig, recordLorwenUsage } from './model-client';
import { initMainModel } from './settings/main-model';
import { initPermissions } from './settings/permissions';
import { initPresets } from './settings/preset-list';
import { initProxy } from './settings/proxy';
import { initSearchSettings } from './settings/search';
import { fillCards } from './settings/settings-card';
import { initUtilityModel } from './settings/utility-model';
import { initVisionModel } from './settings/vision-model';
import { getAIUtilityModelConfig } from './utility-model';
import { describeImages, isVisionConfigComplete, resolveVisionConfig } from './vision-model';

export function registerModels(): void {
  publish('getAIConfig', getAIConfig);
  publish('getAIUtilityModelConfig', getAIUtilityModelConfig);
  publish('callAI', callAI);
  publish('recordLorwenUsage', recordLorwenUsage);
  publish('VisionModel', { resolveVisionConfig, isVisionConfigComplete, describeImages });
  publish('ModelPresets', { normalizePresets, findPreset, isPresetComplete, resolveActiveConfig, resolveThinking });
  publish('refreshAIConfigForm', fillCards);
  document.addEventListener('store-ready', initSettings, { once: true });
}

/** One card that fails costs only itself. */
function initSettings(): void {
  for (const init of [
    initMainModel,
    initUtilityModel,
    initVisionModel,
    initPresets,
    initProxy,
    initSearchSettings,
    initPermissions,
  ])
    attempt('AI 设置', init);
}
