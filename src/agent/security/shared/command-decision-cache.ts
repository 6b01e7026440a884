interface CacheOptions {
  ttlMs?: number;
  now?: () => number;
  maxEntries?: number;
}

/** What was decided about a task's commands, by their exact text. A verdict of null is one, too: no rule matched. */
export class CommandDecisionCache<V> {
  private readonly entries = new Map<string, { verdict: V; at: number }>();
  private readonly ttlMs: number;
  private readonly now: () => number;
  private readonly maxEntries: number;

  constructor({ ttlMs = 60_000, now = Date.now, maxEntries = 500 }: CacheOptions = {}) {
    this.ttlMs = ttlMs;
    this.now = now;
    this.maxEntries = maxEntries;
  }

  get size(): number {
    return this.entries.size;
  }

  has(command: string): boolean {
    const entry = this.entries.get(command);
    if (entry && this.now() - entry.at <= this.ttlMs) return true;
    this.entries.delete(command);
    return false;
  }

  /** Without a look at its age: ask `has` first. */
  getVerdict(command: string): V | undefined {
    return this.entries.get(command)?.verdict;
  }

  set(command: string, verdict: V): void {
    const [oldest] = this.entries.keys();
    if (this.entries.size >= this.maxEntries && !this.entries.has(command)) this.entries.delete(oldest!);
    this.entries.set(command, { verdict, at: this.now() });
  }
}
