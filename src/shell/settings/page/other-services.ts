import { keep } from '../../store/page/keep';
import { Store } from '../../store/page/store';
import type { OtherService } from '../../store/shared/records';

/**
 * What the user has typed for the services of a form that aren't chosen now: a key belongs to one service, goes to no
 * other, and is there again with it.
 */
export class OtherServices {
  /** Of a form that keeps nothing itself. */
  private own: readonly OtherService[] = [];

  /** `form`: as the stored record names it; null: nothing is stored. */
  constructor(private readonly form: string | null) {}

  private get all(): readonly OtherService[] {
    return this.form === null ? this.own : Store.load('otherServices', []);
  }

  private set all(services: readonly OtherService[]) {
    if (this.form === null) this.own = services;
    else void keep({ otherServices: [...services] });
  }

  leave(service: string, fields: Omit<OtherService, 'form' | 'service'>): void {
    const others = this.all.filter((other) => !this.isOf(other, service));
    this.all = [{ form: this.form ?? '', service, ...fields }, ...others];
  }

  /** The last one that fits, which is chosen from now on. */
  comeBack(fits: (other: OtherService) => boolean): OtherService | undefined {
    const found = this.all.find((other) => this.isOf(other, other.service) && fits(other));
    if (found) this.all = this.all.filter((other) => other !== found);
    return found;
  }

  private isOf({ form, service }: OtherService, wanted: string): boolean {
    return form === (this.form ?? '') && service === wanted;
  }
}
