/*
 * Turns stored settings, which may be partial or absent, into a complete set. The autonomy level
 * is settled first, and both confirmation flags follow from it.
 */
import type { AgentConfig } from '../../shell/store/shared/records';

export const AUTONOMY_LEVELS = ['cautious', 'normal', 'auto'] as const;
export type AutonomyLevel = (typeof AUTONOMY_LEVELS)[number];

const DEFAULT_TURNS = 200;
const DEFAULT_TIMEOUT = 4200; // seconds

/** Earlier versions stored only whether to ask. */
export function autonomyLevel(config: Partial<AgentConfig> | undefined): AutonomyLevel {
  const { autonomyLevel: stored, requireConfirmWrite, requireConfirmExec } = config ?? {};
  // An unknown stored level falls through to the two older flags.
  if (stored && AUTONOMY_LEVELS.includes(stored)) return stored;
  // Both must be exactly false: if one is missing, the level stays `normal`.
  return requireConfirmWrite === false && requireConfirmExec === false ? 'auto' : 'normal';
}

/** The stored settings with what holds where none were made. */
export function agentSettings(config: Partial<AgentConfig> | undefined) {
  const asks = autonomyLevel(config) !== 'auto';
  // For both limits a stored 0 counts as unset.
  return {
    maxTurns: config?.maxTurns || DEFAULT_TURNS,
    timeout: config?.timeout || DEFAULT_TIMEOUT,
    systemPrompt: config?.systemPrompt ?? '',
    requireConfirmWrite: asks,
    requireConfirmExec: asks,
    qwenWebSearch: config?.qwenWebSearch !== false,
  };
}
