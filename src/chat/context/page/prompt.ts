import type { AiConfig } from '../../../shell/store/shared/records';
import { buildToneInstructions } from './custom-persona';

/** The system prompt of the everyday chat, built anew for every message. */
export function buildSystemPrompt(config: Partial<AiConfig>): string {
  return buildToneInstructions(config.persona);
}
