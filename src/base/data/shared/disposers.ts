export type Dispose = () => void;

/** Collects what has to be stopped together. */
export class Disposers {
  private readonly stops = new Set<Dispose>();

  add(stop: Dispose): Dispose {
    this.stops.add(stop);
    return () => {
      if (this.stops.delete(stop)) stop();
    };
  }

  dispose(): void {
    const stops = [...this.stops];
    this.stops.clear();
    for (const stop of stops) stop();
  }
}
