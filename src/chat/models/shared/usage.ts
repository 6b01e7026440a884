import { recordOf } from '../../../base/data/shared/objects';

/** Tokens of one call. */
export interface ChatUsage {
  prompt: number;
  completion: number;
  total: number;
  /** Those of the prompt that the service still knew from an earlier call, and bills for less. */
  cached: number;
}

/** null: nothing that could be booked. */
export function normalizeChatUsage(raw: unknown): ChatUsage | null {
  const usage = recordOf(raw);
  const count = (...values: unknown[]): number => values.map(Number).find((n) => n > 0) ?? 0;
  const cached = count(
    recordOf(usage.prompt_tokens_details).cached_tokens,
    usage.prompt_cache_hit_tokens,
    usage.cached_tokens,
    usage.cache_read_input_tokens,
  );
  // The Messages protocol counts apart what came from its cache or went into it.
  const read =
    count(usage.input_tokens) + count(usage.cache_read_input_tokens) + count(usage.cache_creation_input_tokens);
  const prompt = count(usage.prompt_tokens) || read;
  const completion = count(usage.completion_tokens, usage.output_tokens);
  if (!prompt && !completion) return null;
  return { prompt, completion, total: count(usage.total_tokens) || prompt + completion, cached };
}
