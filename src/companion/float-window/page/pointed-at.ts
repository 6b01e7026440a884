import { bridge } from '../../../shell/bridge/page/bridge';

/** Whether something is drawn there; the ground of a drawing is see-through. */
const isDrawn = (target: EventTarget | null): boolean =>
  target instanceof Element && (!!target.closest('.float-placard') || !!(target as SVGElement).ownerSVGElement);

/** Tells whenever the pointer comes onto what is drawn, or leaves it. */
export function tellPointedAt(): void {
  let isPointedAt = false;
  const tell = (on: boolean, buttons: number): void => {
    // Whatever is carried about stays in hand.
    if (buttons !== 0 || on === isPointedAt) return;
    isPointedAt = on;
    bridge?.ipc.send('float-pointed-at', on);
  };
  document.addEventListener('pointermove', ({ target, buttons }) => tell(isDrawn(target), buttons));
  document.documentElement.addEventListener('pointerleave', ({ buttons }) => tell(false, buttons));
}
