import type { AiConfig, ModelEndpointConfig, ModelPreset, VisionConfig } from '../../../shell/store/shared/records';
import type { ActiveModelConfig, ThinkingState } from '../shared/presets';
import type { ChatUsage } from '../shared/usage';
import type { DescribeOptions, VisionEndpoint } from './vision-model';

export type { ChatUsage } from '../shared/usage';

export interface ChatTurn {
  role: 'user' | 'assistant';
  content: string;
}

export type OnChunk = (chunk: string, textSoFar: string) => void;

export interface CallOptions {
  /** 0.7 by default. */
  temperature?: number;
  /** 1200 by default. */
  maxTokens?: number;
  /** Time without any sign of life; 180000 by default. */
  timeoutMs?: number;
  /** For a stop by the user: abort it with `USER_STOP`. */
  controller?: AbortController;
}

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    /** The main model's settings, {} without them. */
    getAIConfig(): Partial<AiConfig>;
    /** null: take the main model. */
    getAIUtilityModelConfig(): ModelEndpointConfig | null;
    /** One reply of the main model; "（无回复）": no text came. Rejects, with "AI 未配置" when no model is set. */
    callAI(messages: ChatTurn[], onChunk: OnChunk, options?: CallOptions & { systemPrompt?: string }): Promise<string>;
    /** Once for each finished model call; null: no usage was reported. */
    recordLorwenUsage(model: string, baseUrl: string, usage: ChatUsage | null): void;
    VisionModel: {
      resolveVisionConfig(main?: Partial<AiConfig>, vision?: Partial<VisionConfig>): VisionEndpoint;
      isVisionConfigComplete(endpoint: ModelEndpointConfig | null): boolean;
      describeImages(
        endpoint: ModelEndpointConfig,
        images: { dataUrl: string }[],
        options?: DescribeOptions,
      ): Promise<{ ok: true; text: string } | { ok: false; error: string; status?: number }>;
    };
    ModelPresets: {
      /** Leave out `isSeed` when listing. */
      normalizePresets(stored: unknown): ModelPreset[];
      findPreset(presets: unknown, id: string): ModelPreset | null;
      isPresetComplete(preset: ModelPreset): boolean;
      /** An unknown or incomplete preset gives the main model. */
      resolveActiveConfig(main: Partial<AiConfig>, presets: unknown, presetId: string | null): ActiveModelConfig;
      resolveThinking(active: ActiveModelConfig, main: Partial<AiConfig>, override: boolean | null): ThinkingState;
    };
  }
}
