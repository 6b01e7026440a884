import type { Dispose } from './disposers';

/** Listeners called in order. One that throws is reported and never keeps the next from hearing. */
export class Listeners<Args extends unknown[]> {
  private list: ((...args: Args) => void)[] = [];

  constructor(private readonly onError: (error: unknown) => void = (error) => console.warn('[listeners]', error)) {}

  add(listener: (...args: Args) => void): Dispose {
    this.list = [...this.list, listener];
    return () => {
      this.list = this.list.filter((entry) => entry !== listener);
    };
  }

  emit(...args: Args): void {
    for (const listener of this.list) {
      try {
        listener(...args);
      } catch (error) {
        this.onError(error);
      }
    }
  }
}
