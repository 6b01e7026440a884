/** A number of places; who finds none waits for its turn. */
export class Semaphore {
  private taken = 0;
  private readonly waiting: (() => void)[] = [];

  constructor(private readonly places: number) {}

  async acquire(): Promise<void> {
    if (this.taken < this.places) this.taken++;
    else await new Promise<void>((go) => this.waiting.push(go));
  }

  /** The place goes to who has waited longest. */
  release(): void {
    const next = this.waiting.shift();
    if (next) next();
    else this.taken--;
  }
}
