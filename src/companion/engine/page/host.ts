/*
 * Builds a character inside a container and returns the handle through which the product steers
 * it. Look, speed and effects are settled once and go to a Controller; the Character around it
 * turns product ids into plans, carries them out on the controller or its core, and remembers the
 * id shown last. That memory also listens to the core's state events, so a sleep that nobody asked
 * for changes the reported id too.
 */
import { modules } from '../../../shell/modules/page/modules';
import type { AppearanceSpec } from '../../../shell/store/shared/records';
import { type EmotionPlan, engineEmotion, planEmotion, type Shown } from '../shared/emotion-ids';
import { mapIdle } from '../shared/idle-times';
import { translateSpec } from '../shared/looks';
import type { EmotionId, Mate, MateOptions } from './api';
import { Controller } from './controller';

const STANDBY: EmotionId = '02';
const ASLEEP: EmotionId = '00';

/**
 * The one road from the product to the character engine. The look is the stored one unless the caller hands one over:
 * the float window has no Store.
 */
export function create(container: HTMLElement, options: MateOptions = {}): Mate {
  const { emotion = STANDBY, idle, viewBox, lite, entrance, autostart } = options;
  // Zero, negative and NaN speeds count as not given, so mapIdle and the controller get either a
  // positive number or undefined.
  const speed = options.speed && options.speed > 0 ? options.speed : undefined;
  const look = translateSpec(options.appearance ?? modules.Store?.load('petAppearance'));
  const controller = new Controller(
    container,
    { ...look, emotion: engineEmotion(emotion) },
    {
      idle: idle && mapIdle(idle, speed),
      speed,
      viewBox,
      active: autostart !== false,
      effects: !lite,
      entrance: !lite && entrance !== false,
    },
  );
  return new Character(controller, emotion);
}

class Character implements Mate {
  private shown: Shown;

  constructor(
    private readonly controller: Controller,
    emotion: EmotionId,
  ) {
    this.shown = { num: emotion, emo: engineEmotion(emotion) };
    // Without this note of a sleep that began by itself, a '02' after an earlier '02' would look
    // like a repeat to planEmotion and be dropped, and the character would not get its calm
    // emotion.
    controller.core.on('state', ({ to }) => {
      if (to === 'sleep') this.shown = { num: ASLEEP, emo: engineEmotion(ASLEEP) };
    });
  }

  /** Keeps naming the sleep after a mere `keepAlive`, until the next emotion. */
  get emotionId(): EmotionId {
    return this.shown.num;
  }

  setEmotion(id: EmotionId): true {
    const plan = planEmotion(this.shown, String(id ?? ''));
    this.carryOut(plan);
    // Stored last, so that a requested '06' stays the reported id even if forceIdle fires the
    // state event, whose listener writes '00'.
    this.shown = plan.next;
    return true;
  }

  /**
   * A plan with a flag carries neither emotion nor antic, so either one of the first two lines
   * acts or the last two do.
   */
  private carryOut({ flag, emotion, antic }: EmotionPlan): void {
    if (flag === 'sleep') this.controller.core.forceIdle('sleep');
    if (flag === 'wake') this.controller.poke();
    if (emotion) this.controller.core.setEmotion(emotion);
    if (antic) this.controller.core.startAntic(antic);
  }

  wear(appearance: AppearanceSpec): void {
    this.controller.wear(translateSpec(appearance));
  }

  setGaze(x: number, y: number): void {
    this.controller.core.setGaze(x, y);
  }

  setActive(on: boolean): void {
    this.controller.setActive(on);
  }

  keepAlive(): void {
    this.controller.keepAlive();
  }

  resetIdle(): void {
    this.controller.core.wake();
  }

  acting(): boolean {
    return this.controller.core.idle.antic !== null;
  }

  antic(name: string, sign?: 1 | -1): void {
    this.controller.core.startAntic(name, sign);
  }

  bounce(): void {
    this.controller.core.startAntic('hop');
  }

  spin(): void {
    this.controller.core.startAntic('whirl');
  }

  celebrate(): void {
    this.controller.celebrate();
  }

  destroy(): void {
    this.controller.destroy();
  }
}
