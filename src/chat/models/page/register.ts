/*
 * Hands the model functions to the shell's registry of modules, each under the name it has here,
 * and then registers the settings for models. Importing this publishes nothing: `registerModels`
 * has to run before the names can be found there.
 */
import { publish } from '../../../shell/modules/page/modules';
import { resolveVisionConfig } from '../shared/endpoint';
import {
  findPreset,
  isPresetComplete,
  normalizePresets,
  resolveActiveConfig,
  resolveThinking,
} from '../shared/presets';
import { askBackgroundModel, backgroundModel } from './background-model';
import { callAI, getAIConfig, recordLorwenUsage } from './model-client';
import { modelFetch } from './model-fetch';
import { askService } from './settings/ask-service';
import { registerModelSettings } from './settings/register';
import { getAIUtilityModelConfig } from './utility-model';
import { describeImages, isVisionConfigComplete } from './vision-model';

export const VisionModel = { resolveVisionConfig, isVisionConfigComplete, describeImages };
export const ModelPresets = { normalizePresets, findPreset, isPresetComplete, resolveActiveConfig, resolveThinking };

export function registerModels(): void {
  // The function is published, not its result, so a caller gets the settings as they are stored at
  // the time of its call.
  publish('getAIConfig', getAIConfig);
  publish('getAIUtilityModelConfig', getAIUtilityModelConfig);
  publish('backgroundModel', backgroundModel);
  publish('askBackgroundModel', askBackgroundModel);
  publish('modelFetch', modelFetch);
  publish('callAI', callAI);
  publish('recordLorwenUsage', recordLorwenUsage);
  publish('VisionModel', VisionModel);
  publish('ModelPresets', ModelPresets);
  publish('askService', askService);
  registerModelSettings();
}
