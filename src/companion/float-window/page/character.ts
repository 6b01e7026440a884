import { steadyNow } from '../../../base/data/shared/steady-time';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import type { AppearanceSpec, Ms } from '../../../shell/store/shared/records';
import type { EmotionId, Mate } from '../../engine/page/api';
import { sleepAfterOf } from '../../engine/shared/idle-times';
import { ASLEEP, CALM, type Reaction } from '../shared/reactions';
import type { Scene } from '../shared/theater';

/** After a reaction the next one waits. */
const REST_MS: Ms = 800;
const STANDBY_AFTER: Ms = 45_000;
/** Room for wings beside the character, which gets smaller for it. */
const WIDE_VIEW = '-80 0 400 240';
const HELD_FACE_MS: Ms = 500;

const hasWings = ({ accessory }: AppearanceSpec): boolean =>
  (typeof accessory === 'object' ? accessory.id : accessory) === 'wings';

/** The drawn companion, and the one clock by which all its reactions go. */
export class Character {
  private mate: Mate | null = null;
  private isShown = true;
  isPressed = false;
  private lastReaction: Ms = 0;
  private back: ReturnType<typeof setTimeout> | undefined;
  private sceneEnd: ReturnType<typeof setTimeout> | undefined;
  private still: ReturnType<typeof setTimeout> | undefined;

  /** The engine replaces all that is in the element. */
  constructor(private readonly element: HTMLElement) {}

  /** In the stored look and with the stored sleeping habits; it starts over calm. */
  draw(): void {
    const look = Store.load('petAppearance') ?? {};
    const idle = { standbyAfter: STANDBY_AFTER, sleepAfter: sleepAfterOf(Store.load('petState')?.behavior) };
    const viewBox = hasWings(look) ? WIDE_VIEW : undefined;
    this.element.classList.toggle('is-wide', Boolean(viewBox));
    this.mate?.destroy();
    this.mate = modules.LWHost?.create(this.element, { appearance: look, idle, viewBox }) ?? null;
    this.animate();
  }

  get face(): EmotionId | undefined {
    return this.mate?.emotionId;
  }

  get isAsleep(): boolean {
    return this.face === ASLEEP;
  }

  get isResting(): boolean {
    return steadyNow() - this.lastReaction < REST_MS;
  }

  /** What is shown now holds the next reaction back. */
  mark(): void {
    this.lastReaction = steadyNow();
  }

  show(face: EmotionId): void {
    this.mate?.setEmotion(face);
  }

  /** There is one way back for all reactions: the latest takes it. */
  showLater(face: EmotionId, ms: Ms, then?: () => void): void {
    clearTimeout(this.back);
    this.back = setTimeout(() => {
      this.show(face);
      then?.();
    }, ms);
  }

  react({ face, antic, celebrates, lasts }: Reaction): void {
    if (celebrates) this.mate?.celebrate();
    this.show(face);
    if (antic) this.mate?.antic(antic);
    this.mate?.keepAlive();
    this.showLater(CALM, lasts);
  }

  /** A scene of its own gives way to whatever else it shows meanwhile. */
  play({ face, lasts, isFirm }: Scene): void {
    this.show(face);
    clearTimeout(this.sceneEnd);
    this.sceneEnd = setTimeout(() => {
      if (isFirm || this.face === face) this.show(CALM);
    }, lasts);
  }

  /** Woken by a poke it glares, and sleeps on. */
  glare(): void {
    this.show('01');
    this.showLater('03', 800, () => this.showLater(ASLEEP, 900));
  }

  celebrate(): void {
    this.mate?.celebrate();
  }

  look(x: number, y: number): void {
    this.mate?.setGaze(x, y);
  }

  /** The user is there. */
  keepAwake(): void {
    this.mate?.keepAlive();
    if (this.isAsleep) this.show(CALM);
  }

  setShown(on: boolean): void {
    this.isShown = on;
    this.animate();
  }

  /** It stands still while the window moves, which costs enough by itself. */
  setPressed(on: boolean): void {
    clearTimeout(this.still);
    this.isPressed = on;
    this.animate();
  }

  /** A face that stays until the next reaction, drawn although the character is pressed. */
  hold(face: EmotionId): void {
    clearTimeout(this.back);
    this.show(face);
    this.mate?.setActive(this.isShown);
    clearTimeout(this.still);
    this.still = setTimeout(() => this.animate(), HELD_FACE_MS);
  }

  private animate(): void {
    this.mate?.setActive(this.isShown && !this.isPressed);
  }
}
