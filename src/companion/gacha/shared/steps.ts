/** A state that can go back and forth. What is edited until `settle` is one step. */
export class Steps<State> {
  private past: State[] = [];
  private future: State[] = [];
  private open = false;

  constructor(public now: State) {}

  edit(next: State): void {
    if (!this.open) this.past.push(this.now);
    this.open = true;
    this.future = [];
    this.now = next;
  }

  settle(): void {
    this.open = false;
  }

  get canUndo(): boolean {
    return this.past.length > 0;
  }

  get canRedo(): boolean {
    return this.future.length > 0;
  }

  undo(): void {
    this.go(this.past, this.future);
  }

  redo(): void {
    this.go(this.future, this.past);
  }

  private go(from: State[], to: State[]): void {
    this.settle();
    const next = from.pop();
    if (next === undefined) return;
    to.push(this.now);
    this.now = next;
  }
}
