import { svg } from '../../../base/dom/page/elements';
import type { Pose } from '../shared/motion-core';
import { buildSVG, type FaceOptions, layer, normalize, type PortraitSpec } from '../shared/portrait';
import { Applier } from './applier';

/** The engine's own texts, in which every attribute value is escaped, as elements. */
function parse(text: string): SVGElement {
  const holder = svg('svg');
  // biome-ignore lint/plugin: SVG made by the portrait alone; no user's text gets into it unescaped.
  holder.innerHTML = text;
  return holder.firstElementChild as SVGElement;
}

/** One portrait in the page, of which single layers can be drawn anew. */
export class Drawing {
  root!: SVGElement;
  private applier!: Applier;

  constructor(
    private readonly container: Element,
    private spec: PortraitSpec,
    private readonly viewBox?: string,
  ) {
    this.build();
  }

  build(): void {
    this.root = parse(buildSVG(this.spec, { viewBox: this.viewBox }));
    this.container.replaceChildren(this.root);
    this.applier = new Applier(this.root);
  }

  get emotion(): string {
    return this.spec.emotion ?? 'calm';
  }

  /** Shown from the next time a layer is drawn. */
  set emotion(id: string) {
    this.spec.emotion = id;
  }

  /** Another look in the same mood, shown from the next `build`. */
  set look(spec: PortraitSpec) {
    this.spec = { ...spec, emotion: this.emotion };
  }

  pose(pose: Pose): void {
    this.applier.apply(pose);
  }

  drawFace(options?: FaceOptions): void {
    this.replace('face', layer(this.spec, 'face', options));
  }

  drawMouth(): void {
    this.replace('mouth', layer(this.spec, 'mouth'));
  }

  private replace(name: string, text: string): void {
    this.root.querySelector(`.lw-${name}`)?.replaceWith(parse(text));
    this.applier.rebind();
  }

  /** A mouth that the look names stays whatever the emotion. */
  mouthDiffers(from: string, to: string): boolean {
    const mouthOf = (emotion: string): string => normalize({ ...this.spec, emotion }).mouth;
    return mouthOf(from) !== mouthOf(to);
  }

  /** Puts the new emotion's mouth, unseen yet, over the present one. */
  stackMouths(): void {
    const inner = this.root.querySelector('.lw-mouth-inner');
    const next = parse(layer(this.spec, 'mouth')).querySelector('.lw-mouth-inner');
    if (!inner || !next) return;
    const old = svg('g', { class: 'lw-mo-a', opacity: 1 }, ...inner.childNodes);
    inner.append(old, svg('g', { class: 'lw-mo-b', opacity: 0 }, ...next.childNodes));
  }

  fadeMouths(k: number): void {
    this.root.querySelector('.lw-mo-a')?.setAttribute('opacity', (1 - k).toFixed(3));
    this.root.querySelector('.lw-mo-b')?.setAttribute('opacity', k.toFixed(3));
  }
}
