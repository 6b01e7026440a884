import { errorMessage } from '../../../base/data/shared/objects';
import type { Log } from '../../../shell/log/main/log';
import { cronError, matchesCron, type ParsedCron, parseCron, startOfMinute } from '../shared/cron-rules';

interface Hook {
  cron: ParsedCron;
  handler: () => unknown;
  seenAt: number;
}

/** What the application itself does at certain times. Each scan within the minute calls the handler, and the first after it. */
export class CronHooks {
  private readonly hooks: Hook[] = [];

  constructor(
    private readonly log: Log,
    /** How far back a time is made up for, in ms. */
    private readonly windowMs: number,
  ) {}

  register(spec: string, handler: () => unknown, now: number): boolean {
    const error = cronError(spec);
    if (error) {
      this.log.warn(`[cron-manager] 内部 cron 钩子表达式非法: ${error}`);
      return false;
    }
    this.hooks.push({ cron: parseCron(spec), handler, seenAt: now });
    this.log.info(`[cron-manager] 注册内部 cron 钩子：${spec}`);
    return true;
  }

  scan(now: number): void {
    for (const hook of this.hooks) {
      if (this.hasCome(hook, now)) this.call(hook);
      hook.seenAt = now;
    }
  }

  private hasCome({ cron, seenAt }: Hook, now: number): boolean {
    for (let time = startOfMinute(Math.max(seenAt, now - this.windowMs)); time <= now; time += 60_000)
      if (matchesCron(new Date(time), cron)) return true;
    return false;
  }

  private call({ handler }: Hook): void {
    try {
      handler();
    } catch (error) {
      this.log.error('[cron-manager] 内部 cron 钩子执行失败:', errorMessage(error));
    }
  }
}
