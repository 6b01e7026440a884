import type { AgentRunRequest, GrantCategory } from '../../../shell/bridge/shared/types';
import type { SessionGrants } from '../../../shell/store/shared/records';
import { isGrantCategory } from '../../loop/shared/grants';
import { sanitizeArchiveId } from '../../main/archive';
import type { Runtime } from '../../tools/main/runtime';

/** A task that has taken its place; its run may still be getting ready. */
export class RunningTask {
  /** What the user allows without being asked, for the run to begin with. */
  readonly grants: SessionGrants;
  isStopped = false;
  /** Only its memory work goes on. */
  isAnswered = false;
  runtime: Runtime | null = null;
  /** To be called when nothing of its run works any more. */
  end = (): void => {};
  readonly ended = new Promise<void>((done) => {
    this.end = done;
  });

  constructor(
    readonly id: string,
    readonly request: AgentRunRequest,
  ) {
    this.grants = { ...request.sessionPermissions };
  }

  stop(): void {
    this.isStopped = true;
    this.runtime?.stop();
  }

  grant(category: GrantCategory, granted: boolean): void {
    if (!isGrantCategory(category)) return;
    this.grants[category] = granted;
    this.runtime?.setSessionPermission(category, granted);
  }

  /** The user has turned to a level at which changes and commands are asked for. */
  askAgain(): void {
    Object.assign(this.request, { requireConfirmWrite: true, requireConfirmExec: true });
    this.runtime?.askAgain();
  }

  /** They last as long as the page on which they were given. */
  withdrawGrants(): void {
    const granted = { ...this.grants, ...this.runtime?.sessionPermissions };
    for (const category of Object.keys(granted)) this.grant(category as GrantCategory, false);
  }

  /** The name of its archive, without the ending. */
  get archiveName(): string {
    return sanitizeArchiveId(this.request.resume?.taskId ?? this.id)!;
  }
}
