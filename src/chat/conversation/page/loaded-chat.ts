import { modules } from '../../../shell/modules/page/modules';
import type { AiConfig } from '../../../shell/store/shared/records';

/** The chat page, whose script has run before this one. */
export const chat = modules.ChatInternals!;

export const modelConfig = (): AiConfig => modules.getAIConfig?.() as AiConfig;
