import { errorMessage } from '../../../base/data/shared/objects';
import { withinEpoch } from '../../../base/files/main/epoch';
import type { Log } from '../../../shell/log/main/log';

interface LateWrite {
  /** The job that must not run before this is written. */
  jobId?: string;
  write(): void;
}

/** What the disk refuses is written as soon as it can be. */
export class LateWrites {
  private waiting: LateWrite[] = [];

  constructor(private readonly log: Log) {}

  /** At once, if the disk lets it. */
  add(write: () => void, jobId?: string): void {
    const entry = { write: withinEpoch(write), jobId };
    if (!this.isWritten(entry)) this.waiting.push(entry);
  }

  tryAgain(): void {
    this.waiting = this.waiting.filter((entry) => !this.isWritten(entry));
  }

  concern(jobId: string): boolean {
    return this.waiting.some((entry) => entry.jobId === jobId);
  }

  private isWritten({ write }: LateWrite): boolean {
    try {
      write();
      return true;
    } catch (error) {
      this.log.error('[cron-manager] 写入失败，下次扫描再写:', errorMessage(error));
      return false;
    }
  }
}
