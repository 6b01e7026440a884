/*
 * Decides which model a conversation calls and whether it thinks, from stored data that may have
 * any shape. Presets pass through normalizePresets before findPreset searches them, so the later
 * steps can rely on complete fields. resolveActiveConfig picks the preset or falls back to the
 * main model, and its `source` tells resolveThinking where to look for the provider.
 * migratePresets stands apart: it makes the first list out of the main model and leaves the
 * writing to its caller.
 */
import { type Random, randomText } from '../../../base/data/shared/ids';
import { isRecord } from '../../../base/data/shared/objects';
import { asText, trimmed } from '../../../base/data/shared/text';
import type { AiConfig, ModelEndpointConfig, ModelPreset } from '../../../shell/store/shared/records';
import { getProvider, inferProviderFromBaseUrl, type ThinkingMeta } from './providers';

export interface ActiveModelConfig extends ModelEndpointConfig {
  source: 'preset' | 'main';
  /** "" for the main model, like `provider`. */
  presetName: string;
  provider: string;
}

export interface ThinkingState {
  enabled: boolean;
  provider: string;
  meta: ThinkingMeta | null;
  /** The provider can think, and thinking is on. */
  supported: boolean;
}

/**
 * The random part tells apart ids made in the same millisecond; `random` can be replaced to get a
 * predictable one.
 */
export function makePresetId(now: number, random: Random = Math.random): string {
  return `preset_${now.toString(36)}_${randomText(5, random)}`;
}

/**
 * Anything but an array counts as no presets. Entries without an id are dropped, since nothing
 * could refer to them.
 */
export function normalizePresets(stored: unknown): ModelPreset[] {
  if (!Array.isArray(stored)) return [];
  return stored.filter((entry) => isRecord(entry) && asText(entry.id) !== '').map(normalizePreset);
}

/**
 * Doubtful values fall to the strict side: a key is needed unless `needsKey` is exactly false, and
 * only an exact true makes a seed.
 */
function normalizePreset(entry: Record<string, unknown>): ModelPreset {
  const model = trimmed(entry.model);
  return {
    id: asText(entry.id),
    name: trimmed(entry.name) || model || '未命名模型',
    provider: typeof entry.provider === 'string' ? entry.provider : 'custom',
    baseUrl: trimmed(entry.baseUrl),
    apiKey: asText(entry.apiKey),
    model,
    needsKey: entry.needsKey !== false,
    createdAt: asText(entry.createdAt),
    isSeed: entry.isSeed === true,
  };
}

/** The first list of presets, made once from the main model; null: nothing is to be written (yet). */
export function migratePresets(existing: unknown, main: unknown, now: Date): ModelPreset[] | null {
  // An empty list exists too, so the seed does not come back after the last preset is deleted.
  if (existing != null || !isRecord(main)) return null;
  const baseUrl = trimmed(main.baseUrl);
  const apiKey = asText(main.apiKey);
  const model = trimmed(main.model);
  if (!baseUrl && !apiKey && !model) return [];
  // Half a main model gives null and not [], so that a later call can still make the preset once
  // the address and model are there. A missing key does not hold it up.
  if (!baseUrl || !model) return null;
  return [
    {
      id: makePresetId(now.getTime()),
      name: '主模型',
      provider: 'custom',
      baseUrl,
      apiKey,
      model,
      needsKey: true,
      createdAt: now.toISOString(),
      isSeed: true,
    },
  ];
}

/**
 * Of several presets with one id the first counts.
 */
export function findPreset(presets: unknown, id: string): ModelPreset | null {
  return normalizePresets(presets).find((preset) => preset.id === id) ?? null;
}

export function isPresetComplete(preset: ModelPreset | null): boolean {
  return Boolean(preset?.baseUrl && preset.model && (preset.apiKey || preset.needsKey === false));
}

/** The model to call: the named preset, or the main model when that is missing or incomplete. */
export function resolveActiveConfig(
  main: Partial<AiConfig> | null,
  presets: unknown,
  presetId: string | null,
): ActiveModelConfig {
  const preset = presetId ? findPreset(presets, presetId) : null;
  if (preset && isPresetComplete(preset)) {
    const { baseUrl, apiKey, model, name, provider } = preset;
    return { baseUrl, apiKey, model, source: 'preset', presetName: name, provider };
  }
  // The main model is handed on even when incomplete, with "" for what is missing; the caller has
  // to check it.
  return {
    baseUrl: asText(main?.baseUrl),
    apiKey: asText(main?.apiKey),
    model: asText(main?.model),
    source: 'main',
    presetName: '',
    provider: '',
  };
}

/** `override` is a conversation's own choice; null: the general setting counts. */
export function resolveThinking(
  active: Partial<ActiveModelConfig> | null,
  main: Partial<AiConfig> | null,
  override: boolean | null,
): ThinkingState {
  // A preset names its provider itself. The main model has "" there, so its address has to tell.
  const provider =
    active?.source === 'preset' ? (active.provider ?? '') : inferProviderFromBaseUrl(active?.baseUrl ?? '');
  const meta = getProvider(provider)?.thinking ?? null;
  // `??` lets a conversation's own false win over a general true; only null falls through to the
  // setting.
  const enabled = override ?? main?.thinkingDefault === true;
  // `enabled` alone is the wish: it can be true while `supported` is false, for a provider without
  // a thinking parameter.
  return { enabled, provider, meta, supported: meta !== null && enabled };
}
