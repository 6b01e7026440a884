import { clamp } from '../../../base/data/shared/numbers';
import { byId } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { PetStage } from '../../../shell/store/shared/records';
import type { AvatarInstance, EmotionId, Mate, MateOptions } from './api';
import { create } from './host';

/** How long after the last emotion a character that may stand by is kept awake once more. */
const ACTIVITY_MS = 30_000;

/** The main window's characters by name. They are rebuilt with every new look, so nobody keeps one. */
export const instances: Record<string, AvatarInstance> = {};

/** What all of them were last told to show. */
let commonFace: EmotionId = '02';
let gaze = { x: 0, y: 0 };
let pointer: MouseEvent | null = null;
let activityTimer: ReturnType<typeof setTimeout> | undefined;

/** Runs characters only while they can be seen: route changes, scrolling and opening dialogs all end here. */
const sight = new IntersectionObserver(() => refreshVisibility());

type Living = AvatarInstance & { mate: Mate };

const living = (): Living[] => Object.values(instances).filter((one): one is Living => one.mate !== null);

/** By its layout size: a dialog that opens begins at scale 0. */
function isInSight(element: HTMLElement): boolean {
  const { top, bottom } = element.getBoundingClientRect();
  return element.offsetWidth > 0 && element.offsetHeight > 0 && top < innerHeight && bottom > 0;
}

export function refreshVisibility(): void {
  for (const { mate, el } of living()) mate.setActive(!document.hidden && isInSight(el));
}

/** Stands still until it is seen. An earlier character of that name makes way. */
export function createNamed(name: string, element: HTMLElement, options: MateOptions = {}): AvatarInstance | null {
  instances[name]?.mate?.destroy();
  try {
    const mate = create(element, { emotion: '02', autostart: false, ...options });
    // Not paint: that would clip a jump that leaves the box.
    element.style.contain = 'layout';
    instances[name] = { mate, el: element, name, idle: Boolean(options.idle), _opts: options };
    sight.observe(element);
    return instances[name];
  } catch (error) {
    console.warn(`[LorwenAvatar] Failed to create instance ${name}:`, error);
    if (instances[name]) instances[name].mate = null;
    return null;
  }
}

/** Its last picture stays where it was. */
export function endNamed(name: string): void {
  instances[name]?.mate?.destroy();
  delete instances[name];
}

/** Lorwen lives only where she can be seen: every change of her face is drawn in each of her places. */
export function showIn(id: string, on: boolean): void {
  const place = byId(id);
  if (!on) endNamed(id);
  else if (place && !instances[id]) createNamed(id, place, { emotion: commonFace });
}

/** In one go, so that no frame shows an empty place. */
function rebuild({ name, el, mate, _opts }: Living): void {
  const { autostart: _, ...options } = _opts ?? {};
  createNamed(name, el, { ...options, emotion: mate.emotionId || '02' })?.mate?.setGaze(gaze.x, gaze.y);
}

export function followLook(): void {
  living().forEach(rebuild);
  refreshVisibility();
  bridge?.ipc.send('pet-behavior-event', { type: 'appearance' });
}

/** A new stage of growth is shown by a fresh entrance. */
export function setStageVariant(stage: PetStage): boolean {
  if (!['sprout', 'growth', 'bloom', 'glow'].includes(stage)) return false;
  const grown = living().filter(({ name }) => name === 'welcome' || name === 'pet-modal');
  grown.forEach(rebuild);
  refreshVisibility();
  return grown.length > 0;
}

export function setEmotion(id: EmotionId): boolean {
  commonFace = id;
  for (const { mate } of living()) mate.setEmotion(id);
  updateActivity();
  return living().length > 0;
}

export function celebrate(name = 'welcome'): void {
  (instances[name] ?? instances.welcome)?.mate?.celebrate();
  updateActivity();
}

/** Now, and once more later for those in sight. */
export function updateActivity(): void {
  const keepAwake = (seen: (element: HTMLElement) => boolean): void => {
    for (const { mate, idle, el } of living()) if (idle && seen(el)) mate.keepAlive();
  };
  keepAwake(() => true);
  clearTimeout(activityTimer);
  activityTimer = setTimeout(() => keepAwake(isInSight), ACTIVITY_MS);
}

/** Once a frame, however often the mouse reports, and after its picture: where everybody stands is known then. */
export function followPointer(event: MouseEvent): void {
  if (!pointer) requestAnimationFrame(() => setTimeout(lookAtPointer));
  pointer = event;
}

function lookAtPointer(): void {
  const event = pointer;
  pointer = null;
  if (!event) return;
  for (const { mate, el } of living()) {
    if (!isInSight(el)) continue;
    const { left, top, width, height } = el.getBoundingClientRect();
    gaze = {
      x: clamp((event.clientX - left - width / 2) / Math.max(0.8 * width, 40), -1, 1),
      y: clamp((event.clientY - top - height / 2) / Math.max(0.8 * height, 40), -1, 1),
    };
    mate.setGaze(gaze.x, gaze.y);
  }
}
