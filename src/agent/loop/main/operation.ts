import type { Risk, ToolCategory } from '../../../shell/bridge/shared/types';
import type { SessionGrants } from '../../../shell/store/shared/records';
import type { TargetPath } from '../../tools/main/target-paths';

/** What happens with a call before anybody looks at it again. */
export interface Verdict {
  action: 'run' | 'ask' | 'refuse';
  /** As the card and the audit ledger name it. */
  category: ToolCategory | 'critical_write' | `mcp:${string}`;
  risk: Risk;
  /** Why the user is asked; for a refusal, what the model reads. */
  reason: string;
}

/** What a verdict depends on besides the call itself. */
export interface OperationState {
  workDir: string;
  /** What the call touches. */
  targets: readonly TargetPath[];
  /** What the user allows without being asked. */
  grants: SessionGrants;
  requireConfirmWrite: boolean;
  requireConfirmExec: boolean;
  /** Nobody is there to answer. */
  headless: boolean;
}
