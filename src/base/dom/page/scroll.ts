const SETTLED_MS = 1500;
const pending = new WeakMap<HTMLElement, { margin: string; timer: ReturnType<typeof setTimeout> }>();

/** Scrolls an element smoothly to the middle of its scroll area; one that is taller than that, to its top. */
export function scrollToCenter(element: HTMLElement): void {
  const isTall = element.offsetHeight > innerHeight * 0.8;
  if (!isTall) liftScrollMargin(element);
  element.scrollIntoView({ behavior: 'smooth', block: isTall ? 'start' : 'center' });
}

/** The margin keeps jumps clear of fixed bars, but would push the element off the middle. */
function liftScrollMargin(element: HTMLElement): void {
  const earlier = pending.get(element);
  if (earlier) clearTimeout(earlier.timer);
  const margin = earlier?.margin ?? element.style.scrollMarginTop;
  element.style.scrollMarginTop = '0';
  const timer = setTimeout(() => {
    element.style.scrollMarginTop = margin;
    pending.delete(element);
  }, SETTLED_MS);
  pending.set(element, { margin, timer });
}

/** For what somebody was looking for: in sight, and the keyboard goes on from there. */
export function leadTo(element: HTMLElement): void {
  element.tabIndex = -1;
  element.focus({ preventScroll: true });
  element.scrollIntoView({ block: 'nearest' });
}
