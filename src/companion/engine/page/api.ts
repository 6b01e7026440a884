import type { AppearanceSpec } from '../../../shell/store/shared/records';
import type { LWEngine, LWHost } from './engine';
import type { LorwenAvatar } from './register';

export type EmotionId = string; // two digits; drawn: 00 to 04, 06, 10, 12 to 14, 19, 21, 30, 32 to 35, 98; any other shows calm
export interface MateOptions {
  emotion?: EmotionId; // "02"
  appearance?: AppearanceSpec; // else the stored one, which the float window can't read
  idle?: { standbyAfter?: number; sleepAfter?: number }; // 45000, 180000; Infinity: never
  speed?: number; // 1
  viewBox?: string; // "0 0 240 240"
  autostart?: boolean; // true
  entrance?: boolean; // true
  lite?: boolean; // false; true: neither particles nor entrance
}
export interface Mate {
  readonly emotionId: EmotionId; // "00" once it fell asleep by itself
  setEmotion(id: EmotionId): true;
  wear(appearance: AppearanceSpec): void; // another look of the same animal, without a break in its motion
  setGaze(x: number, y: number): void; // -1 to 1
  setActive(on: boolean): void;
  keepAlive(): void; // activity; spares a running motion
  resetIdle(): void; // activity; ends a running motion
  acting(): boolean; // a motion plays
  antic(name: string, sign?: 1 | -1): void; // ignores unknown names
  bounce(): void;
  spin(): void;
  celebrate(): void;
  destroy(): void;
}
export interface AvatarInstance {
  mate: Mate | null;
  el: HTMLElement;
  name: string;
  idle: boolean;
  _opts?: MateOptions;
}

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    LWHost: typeof LWHost;
    LWEngine: typeof LWEngine;
    LorwenAvatar: typeof LorwenAvatar;
  }
}
