import { AuditLog } from '../../src/agent/security/main/ledger/audit-log';
import { checkAudit, planRebuild } from '../../src/agent/security/main/ledger/jobs';

/** The audit ledger of a folder, in small segments and without a worker. */
export function openLedger(dir: string): AuditLog {
  const jobs = { 'audit-check': checkAudit, 'audit-rebuild': planRebuild };
  const run = async (job: string, data: unknown): Promise<unknown> => jobs[job as keyof typeof jobs](data as never);
  return new AuditLog({ dir, maxSegmentBytes: 2000, run });
}
