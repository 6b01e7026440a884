import type { JsonRecord } from '../../../base/data/shared/objects';
import type { WorkDone } from '../../../shell/store/shared/records';
import { namedTargets } from '../../tools/main/target-paths';
import { deedOf } from '../../tools/shared/deed';

/** What became of a call. A program that has ended with an error code may only have found nothing. */
export type Fate = 'done' | 'failed' | 'refused' | 'unclear';

/** What the calls of a run were to do, and whether it was done: a model's word for it isn't enough. */
export class Deeds {
  private readonly undone: { what: string; isRefused: boolean; about: readonly string[] }[] = [];
  private isAnyDone = false;
  private isLastClear = true;

  constructor(private readonly workDir: string) {}

  note(tool: string, args: JsonRecord, fate: Fate): void {
    const what = deedOf(tool, args);
    if (what === null) return;
    const paths = namedTargets(tool, args, this.workDir).map(({ path }) => path);
    const about = paths.length > 0 ? paths : [tool];
    // Whatever is done about the same thing later takes its place.
    const isOther = (step: { about: readonly string[] }): boolean => !step.about.some((name) => about.includes(name));
    this.undone.splice(0, Infinity, ...this.undone.filter(isOther));
    this.isLastClear = fate !== 'unclear';
    if (fate === 'done') this.isAnyDone = true;
    if (fate === 'failed' || fate === 'refused') this.undone.push({ what, isRefused: fate === 'refused', about });
  }

  get outcome(): WorkDone {
    const undone = this.undone.map(({ what, isRefused }) => `${what}（${isRefused ? '你没有同意' : '没有成功'}）`);
    return { isDone: this.isAnyDone && this.isLastClear && undone.length === 0, undone };
  }
}
