import { steadyNow } from '../../../base/data/shared/steady-time';
import type { Ms } from '../../../shell/store/shared/records';

const COOLDOWNS = { flip: 10_000, candy: 30_000, tickle: 30_000 } as const;

/** What the companion doesn't do again for a while. */
export class Cooldowns {
  private readonly until = new Map<string, Ms>();

  /** False: the last time was too short a while ago. */
  begin(name: keyof typeof COOLDOWNS): boolean {
    const now = steadyNow();
    if (now < (this.until.get(name) ?? 0)) return false;
    this.until.set(name, now + COOLDOWNS[name]);
    return true;
  }
}
