import type { Dispose } from '../../../base/data/shared/disposers';
import { timerMs } from '../../../base/data/shared/timers';

interface Alarm {
  leftMs: number;
  ring(): void;
  timer?: NodeJS.Timeout;
}

/**
 * The time of a task and of all that runs for it. It stands still while the task or one of its sub-agents waits for the
 * user, who may be away for hours.
 */
export class TaskClock {
  private readonly alarms = new Set<Alarm>();
  private pauses = 0;
  private startedAt = performance.now();

  /** Calls back once so much of the task's time has passed. */
  after(ms: number, ring: () => void): Dispose {
    const alarm: Alarm = { leftMs: timerMs(ms) + this.sinceStart(), ring };
    this.alarms.add(alarm);
    if (this.pauses === 0) this.start(alarm);
    return () => this.drop(alarm);
  }

  /** Stands still until the stopper is called; several pauses may overlap. */
  pause(): Dispose {
    if (this.pauses++ === 0) this.stopAll();
    let ended = false;
    return () => {
      if (ended) return;
      ended = true;
      if (--this.pauses === 0) this.startAll();
    };
  }

  private sinceStart(): number {
    return this.pauses === 0 ? performance.now() - this.startedAt : 0;
  }

  private start(alarm: Alarm): void {
    const ring = (): void => {
      this.drop(alarm);
      alarm.ring();
    };
    alarm.timer = setTimeout(ring, alarm.leftMs - this.sinceStart());
  }

  private drop(alarm: Alarm): void {
    clearTimeout(alarm.timer);
    this.alarms.delete(alarm);
  }

  private startAll(): void {
    this.startedAt = performance.now();
    for (const alarm of this.alarms) this.start(alarm);
  }

  private stopAll(): void {
    const passed = performance.now() - this.startedAt;
    for (const alarm of this.alarms) {
      clearTimeout(alarm.timer);
      alarm.leftMs -= passed;
    }
  }
}
