import type * as background from './background-model';
import type * as client from './model-client';
import type { modelFetch } from './model-fetch';
import type { ModelPresets, VisionModel } from './register';
import type { askService } from './settings/ask-service';
import type * as utility from './utility-model';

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
  /** Half a reply is none: one that breaks off rejects, also where the service reports no error. */
  isOnlyWhole?: boolean;
  /** Told before the reply is given back when it broke off, though the service reported no error. */
  onBroken?: () => void;
}

declare module '../../../shell/modules/page/modules' {
  interface Modules
    extends Pick<typeof client, 'getAIConfig' | 'callAI' | 'recordLorwenUsage'>,
      Pick<typeof utility, 'getAIUtilityModelConfig'>,
      Pick<typeof background, 'backgroundModel' | 'askBackgroundModel'> {
    VisionModel: typeof VisionModel;
    ModelPresets: typeof ModelPresets;
    modelFetch: typeof modelFetch;
    askService: typeof askService;
  }
}
