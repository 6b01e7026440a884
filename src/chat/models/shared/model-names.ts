/** Assumed where the user has typed none. */
export const DEFAULT_MODEL = 'deepseek-flash';

/** Providers take model ids to the letter; these are the ways people type them. */
const CANONICAL_NAMES = new Map([
  ['deepseekv4pro', 'deepseek-v4-pro'],
  ['deepseekv4flash', 'deepseek-v4-flash'],
  ['deepseekv3', 'deepseek-v3'],
  ['deepseekchat', 'deepseek-chat'],
  ['deepseekreasoner', 'deepseek-reasoner'],
  ['gpt4o', 'gpt-4o'],
  ['gpt4omini', 'gpt-4o-mini'],
  ['gpt4', 'gpt-4'],
  ['gpt35turbo', 'gpt-3.5-turbo'],
  ['qwenplus', 'qwen-plus'],
  ['qwenturbo', 'qwen-turbo'],
  ['qwenmax', 'qwen-max'],
]);

/** The provider's id for a known way of writing it; any other name stays as it is. */
export function normalizeModelName(model: string): string {
  return CANONICAL_NAMES.get(model.toLowerCase().replace(/[ _-]/g, '')) ?? model;
}
