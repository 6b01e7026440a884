import type { Pose } from '../shared/motion-core';

interface EyeHook {
  el: Element;
  isL: boolean;
  cx: number;
  cy: number;
}

/** Three decimals, halves up. */
const f3 = (x: number): number => Math.round(x * 1000) / 1000;

/** The eye away from a turn looks narrower than the near one, which reads as the head turning. */
function eyeFace({ dx, yaw = 0 }: { dx: number; yaw?: number }, isL: boolean): { dx: number; sx: number } {
  const far = isL === yaw > 0;
  return { dx, sx: 1 - (far ? 0.3 : 0.07) * Math.abs(yaw) };
}

/**
 * Writes a pose onto a drawn portrait by nothing but `transform` attributes of its hook groups (`lw-…`),
 * and only when something moved by what can be seen.
 */
export class Applier {
  private root: Element | null = null;
  private eyes: EyeHook[] = [];
  private pupils: Element[] = [];
  private mouth: Element | null = null;
  private accessories: Element[] = [];
  private lastKey = '';

  constructor(private readonly svg: Element) {
    this.rebind();
  }

  /** After a layer was drawn anew. */
  rebind(): void {
    const all = (name: string): Element[] => [...this.svg.querySelectorAll(`.${name}`)];
    this.root = this.svg.querySelector('.lw-root');
    this.eyes = all('lw-eye').map((el) => ({
      el,
      isL: el.classList.contains('lw-eye-L'),
      cx: Number(el.getAttribute('data-cx')) || 0,
      cy: Number(el.getAttribute('data-cy')) || 0,
    }));
    this.pupils = all('lw-pupil');
    this.mouth = this.svg.querySelector('.lw-mouth-inner');
    this.accessories = all('lw-acc-inner');
    this.lastKey = '';
  }

  /** False when the pose looks the same as the last one. */
  apply({ root, eyes, pupils, mouth, acc }: Pose): boolean {
    const moved = [root.px, root.py, root.sx, root.sy, root.rot, root.dy, eyes.sy, eyes.dx, eyes.dy, eyes.yaw];
    const key = [...moved, mouth.dx, mouth.dy, acc.dy].map(f3).join();
    if (key === this.lastKey) return false;
    this.lastKey = key;
    this.root?.setAttribute('transform', bodyTransform(root));
    for (const eye of this.eyes) place(eye.el, eyeTransform(eye, eyes));
    for (const pupil of this.pupils) place(pupil, shift(pupils.dx, pupils.dy));
    if (this.mouth) place(this.mouth, shift(mouth.dx, mouth.dy));
    for (const accessory of this.accessories) place(accessory, shift(0, acc.dy));
    return true;
  }
}

function place(element: Element, transform: string): void {
  if (transform) element.setAttribute('transform', transform);
  else element.removeAttribute('transform');
}

const translate = (x: number, y: number): string => `translate(${f3(x)} ${f3(y)})`;

/** Empty at rest. */
const shift = (x: number, y: number): string => (x === 0 && y === 0 ? '' : translate(x, y));

function bodyTransform({ px, py, sx, sy, rot, dy }: Pose['root']): string {
  const about = `${translate(px, py)} rotate(${f3(rot)}) scale(${f3(sx)} ${f3(sy)}) ${translate(-px, -py)}`;
  return `${translate(0, dy)} ${about}`;
}

/** Squeezed about its own centre, then moved. */
function eyeTransform({ isL, cx, cy }: EyeHook, eyes: Pose['eyes']): string {
  const { dx, sx } = eyeFace(eyes, isL);
  if (eyes.sy === 1 && dx === 0 && eyes.dy === 0 && sx === 1) return '';
  return `${translate(dx, eyes.dy)} ${translate(cx, cy)} scale(${f3(sx)} ${f3(eyes.sy)}) ${translate(-cx, -cy)}`;
}
