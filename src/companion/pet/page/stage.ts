import { clamp } from '../../../base/data/shared/numbers';
import { steadyNow } from '../../../base/data/shared/steady-time';
import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { sleepAfterOf } from '../../engine/shared/idle-times';
import type { Pet } from '../shared/record';
import { TeaseDetector } from '../shared/tease';
import { clickPet, drop, endGestures, giveCandy, lift, petElement, tease, wakeUp } from './gestures';
import { currentMood, pageMate, settle } from './mood';

const LONG_PRESS_MS = 600;
/** Up or down, after which a press is no long one. */
const STILL_PX = 10;
const HIGHEST = -46;
const LOWEST = 6;
/** Lifted at once by so much. */
const FIRST_LIFT = -14;
/** The click that a lift's release brings along. */
const RELEASE_MS = 300;
const WAKE_EVERY_MS = 80;
const SAMPLE_EVERY_MS = 90;

const waves = new TeaseDetector();
let press: { y: number; timer: ReturnType<typeof setTimeout>; lifted: boolean } | null = null;
let releasedAt = 0;

/** Slower than elsewhere and without particles: it is large here. */
const SPEED = 0.65;

/** Brings the pet onto the stage, unless it stands there. It greets with the face that its needs give it. */
export function enterStage({ behavior }: Pet): void {
  const element = petElement();
  if (!element || pageMate()) return;
  const idle = { standbyAfter: 45_000, sleepAfter: sleepAfterOf(behavior) };
  const emotion = currentMood();
  const options = { emotion, idle, speed: SPEED, lite: true };
  modules.LorwenAvatar?.createNamed('pet-page', element, options)?.mate?.antic('greet');
  settle();
}

export function leaveStage(): void {
  endPress();
  endGestures();
  waves.reset();
  modules.LorwenAvatar?.endNamed('pet-page');
}

function moveBy(y: number | null): void {
  const element = petElement();
  if (element) element.style.translate = y === null ? '' : `0 ${y}px`;
}

function endPress(): boolean {
  const wasLifted = press?.lifted ?? false;
  clearTimeout(press?.timer);
  press = null;
  moveBy(null);
  return wasLifted;
}

function onDown(event: PointerEvent): void {
  if (event.button !== 0) return;
  endPress();
  const hold = (): void => {
    if (!press || !pageMate()) return;
    press.lifted = true;
    lift();
    moveBy(FIRST_LIFT);
    petElement()?.setPointerCapture(event.pointerId);
  };
  press = { y: event.clientY, timer: setTimeout(hold, LONG_PRESS_MS), lifted: false };
}

function onMove(event: PointerEvent): void {
  const way = press ? event.clientY - press.y : 0;
  if (press?.lifted) moveBy(clamp(way, HIGHEST, LOWEST));
  else if (Math.abs(way) > STILL_PX) endPress();
}

function onUp(): void {
  if (!endPress()) return;
  releasedAt = steadyNow();
  drop();
}

/** At most once in `ms`. */
function seldom(ms: number, act: (event: PointerEvent) => void): (event: PointerEvent) => void {
  let last = 0;
  return (event) => {
    if (steadyNow() - last < ms) return;
    last = steadyNow();
    act(event);
  };
}

/** A pointer over it keeps it awake, but never interrupts a motion. Its eyes follow the pointer on every page. */
function keepAwake(): void {
  const mate = pageMate();
  if (!mate || mate.acting()) return;
  mate.keepAlive();
  wakeUp(mate);
}

function watchPointer(event: PointerEvent): void {
  const box = petElement()?.getBoundingClientRect();
  if (!box || event.buttons !== 0 || press) return;
  const wave = waves.feed(
    event.clientX - box.left - box.width / 2,
    event.clientY - box.top - box.height / 2,
    steadyNow(),
  );
  if (wave) tease(wave);
}

export function bindStage(): void {
  const pet = petElement();
  pet?.addEventListener('click', () => steadyNow() - releasedAt >= RELEASE_MS && clickPet());
  pet?.addEventListener('pointerdown', onDown);
  pet?.addEventListener('pointermove', onMove);
  // Wherever it ends: a quick drag leaves the pet before the press is a long one.
  window.addEventListener('pointerup', onUp);
  window.addEventListener('pointercancel', onUp);
  pet?.addEventListener('pointermove', seldom(WAKE_EVERY_MS, keepAwake));
  pet?.addEventListener('contextmenu', (event) => {
    event.preventDefault();
    event.stopPropagation();
    giveCandy();
  });
  byId('pet-page-stage')?.addEventListener('pointermove', seldom(SAMPLE_EVERY_MS, watchPointer));
}
