/*
 * Turns what a model call reports as its usage into `token_usage` events. A TokenCount keeps
 * running sums for as long as it lives, and its events carry both the call's own numbers and the
 * sums up to and including that call. Background calls go through a function without state, so
 * they never enter those sums.
 */
import type { UtilityCallResult } from '../../../chat/models/main/utility-model';
import type { ChatUsage } from '../../../chat/models/shared/usage';
import type { TokenUsageEvent } from '../../../shell/bridge/shared/types';
import type { ModelEndpointConfig } from '../../../shell/store/shared/records';

/** Adds up what the main model's calls cost. */
export class TokenCount {
  private prompt = 0;
  private completion = 0;
  private total = 0;
  private cached = 0;

  /** `usage` null: the service told none. */
  add({ model, baseUrl }: ModelEndpointConfig, usage: ChatUsage | null): TokenUsageEvent {
    // A call without usage counts as zeros: the sums stay as they are, but the event still goes
    // out, marked `usageMissing`.
    const { prompt, completion, total, cached } = usage ?? { prompt: 0, completion: 0, total: 0, cached: 0 };
    this.prompt += prompt;
    this.completion += completion;
    this.total += total;
    this.cached += cached;
    return {
      type: 'token_usage',
      model,
      baseUrl,
      prompt,
      completion,
      total,
      cached,
      cumulativePrompt: this.prompt,
      cumulativeCompletion: this.completion,
      cumulativeTotal: this.total,
      cumulativeCached: this.cached,
      ...(!usage && { usageMissing: true }),
    };
  }
}

/** What background work has cost; nothing where it needed no model. */
export type UtilityCost = Partial<Pick<UtilityCallResult, 'usage' | 'model' | 'local' | 'error'>>;

/**
 * Gives null for a missing usage and for a total of 0, so that such work causes no event.
 */
export function utilityUsage({ model = '', local, usage }: UtilityCost): TokenUsageEvent | null {
  return usage && usage.total > 0 ? { type: 'token_usage', utility: true, model, local, ...usage } : null;
}
