import { errorMessage } from '../../../base/data/shared/objects';
import type { MainContext } from '../../../shell/start/main/context';
import type { FloatBehavior, FloatSettings } from '../../../shell/store/shared/records';
import { changeFloatBehavior, readFloatBehavior } from '../shared/behavior';
import { isPlace, type Point } from './places';

/**
 * What is stored about the companion's window. Pages change the same record, so each change is laid over the newest
 * value, and nothing is kept here.
 */
export class StoredSettings {
  constructor(private readonly context: Pick<MainContext, 'store' | 'log'>) {}

  private read<K extends 'floatSettings' | 'floatVisible' | 'floatWindowPos'>(key: K) {
    try {
      return this.context.store.read(key);
    } catch (error) {
      this.context.log.warn('[float] 读取设置失败:', errorMessage(error));
      return null;
    }
  }

  get behavior(): FloatBehavior {
    return readFloatBehavior(this.read('floatSettings'));
  }

  get isOnTop(): boolean {
    return this.read('floatSettings')?.alwaysOnTop !== false;
  }

  get isShown(): boolean {
    return this.read('floatVisible') !== false;
  }

  /** Early versions kept the place in a file of its own. */
  get place(): Point | null {
    return [this.read('floatSettings')?.pos, this.read('floatWindowPos')].find(isPlace) ?? null;
  }

  change(change: Partial<FloatSettings>): void {
    this.write('保存设置失败', () =>
      this.context.store.update('floatSettings', (stored) => ({ pos: null, alwaysOnTop: true, ...stored, ...change })),
    );
  }

  changeBehavior(patch: unknown): void {
    this.change(changeFloatBehavior(this.behavior, patch));
  }

  setShown(on: boolean): void {
    this.write('保存可见性失败', () => this.context.store.write('floatVisible', on));
  }

  private write(failure: string, write: () => void): void {
    try {
      write();
    } catch (error) {
      this.context.log.error(`[float] ${failure}:`, errorMessage(error));
    }
  }
}
