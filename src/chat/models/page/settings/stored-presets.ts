import { keep } from '../../../../shell/store/page/keep';
import { Store } from '../../../../shell/store/page/store';
import type { ModelPreset } from '../../../../shell/store/shared/records';
import { trimEndpoint } from '../../shared/endpoint';
import { migratePresets, normalizePresets } from '../../shared/presets';
import { getAIConfig } from '../model-client';

/** Writes the first list, made from the main model. So the data must be there: from an empty cache it would be an empty one. */
export function startPresets(): void {
  const first = migratePresets(Store.load('aiModelPresets'), getAIConfig(), new Date());
  if (first) void savePresets(first);
}

export const loadPresets = (): ModelPreset[] => normalizePresets(Store.load('aiModelPresets'));

export function savePresets(presets: ModelPreset[]): Promise<boolean> {
  return keep({ aiModelPresets: presets });
}

/** By address and model; the key doesn't matter. */
export function isMainModel({ baseUrl, model }: ModelPreset): boolean {
  const main = trimEndpoint(getAIConfig());
  return main.baseUrl === baseUrl && main.model === model;
}
