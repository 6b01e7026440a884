import { publish } from '../../../shell/modules/page/modules';
import {
  findPreset,
  isPresetComplete,
  normalizePresets,
  resolveActiveConfig,
  resolveThinking,
} from '../shared/presets';
import { askBackgroundModel, backgroundModel } from './background-model';
import { callAI, getAIConfig, recordLorwenUsage } from './model-client';
import { ask } from './settings/ask';
import { registerModelSettings } from './settings/register';
import { getAIUtilityModelConfig } from './utility-model';
import { describeImages, isVisionConfigComplete, resolveVisionConfig } from './vision-model';

export const VisionModel = { resolveVisionConfig, isVisionConfigComplete, describeImages };
export const ModelPresets = { normalizePresets, findPreset, isPresetComplete, resolveActiveConfig, resolveThinking };

export function registerModels(): void {
  publish('getAIConfig', getAIConfig);
  publish('getAIUtilityModelConfig', getAIUtilityModelConfig);
  publish('backgroundModel', backgroundModel);
  publish('askBackgroundModel', askBackgroundModel);
  publish('callAI', callAI);
  publish('recordLorwenUsage', recordLorwenUsage);
  publish('VisionModel', VisionModel);
  publish('ModelPresets', ModelPresets);
  publish('askModelService', ask);
  registerModelSettings();
}
