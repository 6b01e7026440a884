import { levelOf } from './popups';

const LAYERS = '.modal, [data-covers]';

/** Marks what lies under the top layer, for the style sheet to blur. A layer that leaves covers nothing any more. */
function markCovered(): void {
  const open = [...document.querySelectorAll(`:is(${LAYERS}).show:not(.leaving)`)];
  const top = open.sort((one, other) => levelOf(one) - levelOf(other)).at(-1);
  document.body.classList.toggle('covered', open.length > 0);
  for (const layer of document.querySelectorAll(LAYERS))
    layer.classList.toggle('covered', open.includes(layer) && layer !== top);
}

/** Follows `.modal` and other layers that cover the window, marked `data-covers`. */
export function watchCovered(): void {
  const isLayer = ({ target }: MutationRecord): boolean => (target as Element).matches(LAYERS);
  new MutationObserver((changes) => changes.some(isLayer) && markCovered()).observe(document.body, {
    subtree: true,
    attributeFilter: ['class'],
  });
}
