interface AutosaveOptions {
  /** ms without a change before it saves. */
  pause?: number;
  /** Who types without a pause waits no longer than these ms. */
  longest?: number;
}

/** Saves by itself what is being typed: after a pause, and before the user leaves the window. */
export class Autosave {
  private timer: ReturnType<typeof setTimeout> | undefined;
  private changedAt = 0;

  constructor(
    private readonly save: () => void,
    private readonly options: AutosaveOptions = {},
  ) {
    // Later than `beforeunload` nothing reaches the main process any more.
    for (const event of ['blur', 'beforeunload']) window.addEventListener(event, () => this.flush());
  }

  /** True while a change waits to be saved. */
  get isPending(): boolean {
    return this.timer !== undefined;
  }

  /** To be called at each change. */
  soon(): void {
    const { pause = 600, longest = 10_000 } = this.options;
    if (!this.isPending) this.changedAt = Date.now();
    clearTimeout(this.timer);
    const left = this.changedAt + longest - Date.now();
    this.timer = setTimeout(() => this.flush(), Math.max(0, Math.min(pause, left)));
  }

  /** Saves at once what waits. */
  flush(): void {
    if (!this.isPending) return;
    this.cancel();
    this.save();
  }

  /** What waits is saved elsewhere, or not at all. */
  cancel(): void {
    clearTimeout(this.timer);
    this.timer = undefined;
  }
}
