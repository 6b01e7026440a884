import type { BrokenOff } from '../shared/model-error';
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
  /** The reply ends where the model goes on as "User:": nobody asked for a dialogue. */
  endsAtSpeaker?: boolean;
  /**
   * For conversations, where a part of a reply is worth something: told before that is given back. Without it, a reply
   * that isn't whole rejects.
   */
  onBroken?: (why: BrokenOff) => void;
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
