import type { AppearanceSpec, PetStage } from '../../../shell/store/shared/records';
import type * as parts from '../shared/parts';
import type * as portrait from '../shared/portrait';
import type * as shapes from '../shared/shapes';
import type * as sketch from '../shared/sketch';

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
    LWHost: {
      create(container: HTMLElement, options?: MateOptions): Mate;
      LEGACY_ACC: Record<string, string>; // retired accessory id: its successor
    };
    LorwenAvatar: {
      // main window only
      setEmotionForAI(state: 'idle' | 'offline' | 'thinking' | 'listening' | 'done' | 'error'): void;
      setEmotionForTag(marker: string): void; // ignores what it doesn't know
      onAIReply(text: string, emotionId: string): void; // back to calm after 1500 ms
      setEmotion(id: EmotionId): boolean;
      createNamed(name: string, element: HTMLElement, options?: MateOptions): AvatarInstance | null;
      _instances: Record<string, AvatarInstance>; // look up at each use: instances are rebuilt; after mate.destroy() delete the name
      refreshVisibility(): void; // after a page with a character was shown or hidden
      setStageVariant(stage: PetStage): boolean;
      celebrate(name?: string): void;
      showSpeech(element: HTMLElement, text: string): void;
    };
    LWEngine: {
      /** SVG path texts; the same seed gives the same strokes. */
      sketch: typeof sketch;
      shapes: typeof shapes;
      portrait: typeof portrait;
      parts: typeof parts; // tables by id, and their ids in order
    };
  }
}
