import { svg } from '../../../base/dom/page/elements';
import type { MediaItem } from '../../../shell/store/shared/records';
import type { MediaType } from '../shared/collection';
import { type DoodlePath, drawDoodle } from '../shared/cover-doodle';

/** Every render of the wall asks for all its doodles again. */
const CACHE_SIZE = 400;
const cache = new Map<string, SVGSVGElement>();

function path({ d, width }: DoodlePath): SVGPathElement {
  return svg('path', width === undefined ? { d, class: 'doodle-fill' } : { d, 'stroke-width': width });
}

/** The doodle of a cover, drawn once and copied from then on. */
function doodle(key: string, type: MediaType, simple: boolean): Node {
  let drawn = cache.get(key);
  if (!drawn) {
    const { body, tilt, sparks } = drawDoodle(key, type, simple);
    const turned = svg('g', tilt ? { transform: `rotate(${tilt} 60 74)` } : {}, ...body.map(path));
    drawn = svg(
      'svg',
      { class: 'media-doodle', viewBox: '0 0 120 160', 'aria-hidden': 'true' },
      turned,
      ...sparks.map(path),
    );
    if (cache.size >= CACHE_SIZE) cache.clear();
    cache.set(key, drawn);
  }
  return drawn.cloneNode(true);
}

/** An entry keeps its doodle whatever its title becomes; the thumbnail's is drawn from a seed of its own. */
export function itemDoodle({ id, type }: MediaItem, simple = false): Node {
  return doodle(`${id}:${type}:${simple ? 's' : 'f'}`, type, simple);
}

export function previewDoodle(type: MediaType): Node {
  return doodle(`modal-preview:${type}`, type, false);
}
