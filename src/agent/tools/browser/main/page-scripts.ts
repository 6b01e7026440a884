// What runs in the page itself, as text: the main process knows no documents.

/** The driver sends a function to the page as its text. */
export const pageFunction = <Given extends unknown[], Result>(text: string): ((...given: Given) => Result) =>
  Object.assign(() => undefined as Result, { toString: () => text });

/** What begins so opens in the browser itself. */
export const OWN_ADDRESS = /^(https?|about|blob|data|javascript|chrome-error):/;

/**
 * Keeps a page from opening other programs. The browser would ask the user, whom nobody sees, and take no more clicks.
 * Frames are held by a policy, which stays when the element that brought it goes.
 */
export const STAY_INSIDE = `(() => {
  window.navigation?.addEventListener('navigate', (event) => {
    if (!${OWN_ADDRESS}.test(event.destination.url)) event.preventDefault();
  });
  if (document.documentElement) return;
  const [html, head, meta] = ['html', 'head', 'meta'].map((name) => document.createElement(name));
  meta.httpEquiv = 'Content-Security-Policy';
  meta.content = 'frame-src http: https: data: blob:';
  head.append(meta);
  html.append(head);
  document.append(html);
  html.remove();
})()`;

/**
 * Where to turn the wheel by [right, down]: in the middle, unless nothing there can move and neither can the page; then
 * over the largest box that can.
 */
export const wheelPlace = (right: number, down: number): string => `(() => {
  const canMove = (way, at, room) => (way > 0 ? at < room - 1 : way < 0 && at > 0);
  const isBox = (element) => {
    const { overflowX, overflowY } = getComputedStyle(element);
    const moves = (overflow) => element === document.scrollingElement || /auto|scroll/.test(overflow);
    return (
      (moves(overflowY) && canMove(${down}, element.scrollTop, element.scrollHeight - element.clientHeight)) ||
      (moves(overflowX) && canMove(${right}, element.scrollLeft, element.scrollWidth - element.clientWidth))
    );
  };
  const middle = { x: innerWidth / 2, y: innerHeight / 2 };
  const there = document.elementFromPoint(middle.x, middle.y);
  for (let element = there; element; element = element.parentElement)
    if (isBox(element) || element.shadowRoot || element.tagName === 'IFRAME') return middle;
  const { scrollHeight, clientHeight, scrollWidth, clientWidth } = document.scrollingElement ?? {};
  if (${down} ? scrollHeight > clientHeight : scrollWidth > clientWidth) return middle;
  let [best, most] = [middle, 0];
  for (const element of document.querySelectorAll('*')) {
    const { left, top, right, bottom } = element.getBoundingClientRect();
    const [x, y] = [Math.max(left, 0), Math.max(top, 0)];
    const [width, height] = [Math.min(right, innerWidth) - x, Math.min(bottom, innerHeight) - y];
    if (width <= 0 || height <= 0 || width * height <= most || !isBox(element)) continue;
    [best, most] = [{ x: x + width / 2, y: y + height / 2 }, width * height];
  }
  return best;
})()`;
