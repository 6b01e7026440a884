import type { AiConfig, ModelEndpointConfig, ModelPreset, VisionConfig } from '../../../shell/store/shared/records';

export interface ChatTurn {
  role: 'user' | 'assistant';
  content: string;
}
export type OnChunk = (chunk: string, textSoFar: string) => void;
export interface CallOptions {
  temperature?: number;
  maxTokens?: number;
  timeoutMs?: number;
  controller?: AbortController;
} // 0.7; 1200; 180000 without new data
export interface ChatUsage {
  prompt: number;
  completion: number;
  total: number;
}
export interface ActiveModelConfig extends ModelEndpointConfig {
  source: 'preset' | 'main';
  presetName: string;
  provider: string;
} // both "" for the main model
export interface ThinkingMeta {
  viaModel?: string;
  note?: string;
  field?: string;
  value?: unknown;
  budgetField?: string;
  offValue?: unknown;
}

declare module '../../../shell/start/page/modules' {
  interface Modules {
    getAIConfig(): AiConfig; // the cached record itself, {} without one
    getAIUtilityModelConfig(): ModelEndpointConfig | null; // null: take the main model
    callAI(messages: ChatTurn[], onChunk: OnChunk, options?: CallOptions & { systemPrompt?: string }): Promise<string>; // "（无回复）": no text came; rejects, with "AI 未配置" when no model is set
    recordLorwenUsage(model: string, baseUrl: string, usage: ChatUsage | null): void; // once for each finished model call; null: no usage reported
    refreshAIConfigForm(): void;
    refreshMcpPresetsPanel(): void;
    refreshMcpCustomServers(): void;
    VisionModel: {
      resolveVisionConfig(main?: AiConfig, vision?: VisionConfig): ModelEndpointConfig & { source: 'vision' | 'main' };
      isVisionConfigComplete(endpoint: ModelEndpointConfig | null): boolean;
      describeImages(
        endpoint: ModelEndpointConfig,
        images: { dataUrl: string; mediaType?: string }[],
        options?: {
          promptText?: string;
          languageHint?: string;
          maxTokens?: number;
          temperature?: number;
          timeoutMs?: number;
          abortController?: AbortController;
        },
      ): Promise<{ ok: true; text: string } | { ok: false; error: string; status?: number }>;
    };
    ModelPresets: {
      normalizePresets(stored: unknown): ModelPreset[]; // leave out isSeed when listing
      findPreset(presets: unknown, id: string): ModelPreset | null;
      isPresetComplete(preset: ModelPreset): boolean;
      resolveActiveConfig(main: AiConfig, presets: unknown, presetId: string | null): ActiveModelConfig; // an unknown or incomplete preset gives the main model
      resolveThinking(
        active: ActiveModelConfig,
        main: AiConfig,
        override: boolean | null,
      ): { enabled: boolean; provider: string; meta: ThinkingMeta | null; supported: boolean };
    };
  }
}
