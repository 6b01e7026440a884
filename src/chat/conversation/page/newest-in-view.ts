import { byId } from '../../../base/dom/page/elements';
import { Motion } from '../../../shell/ui/page/motion/motion';

/** So near to the end, in px, the reader counts as being there. */
const NEAR = 32;
/** Part of the way to the end that one frame covers. */
const GLIDE = 0.3;

let list: HTMLElement | null = null;
/** The newest message is followed until the reader scrolls up. */
let following = true;
let lastTop = 0;
let gliding = false;

const wayToEnd = (): number => (list ? list.scrollHeight - list.clientHeight - list.scrollTop : 0);

/** Follows whatever makes the list grow: streamed text, cards, pictures, a lower window. */
export function followNewest(messages: HTMLElement): void {
  list = messages;
  const sizes = new ResizeObserver(() => following && glide());
  sizes.observe(messages);
  for (const child of messages.children) sizes.observe(child);
  new MutationObserver((changes) => {
    for (const { addedNodes } of changes)
      for (const node of addedNodes) if (node instanceof Element) sizes.observe(node);
    // A list that no longer scrolls doesn't say so.
    if (changes.some(({ removedNodes }) => removedNodes.length > 0)) noticeReader();
  }).observe(messages, { childList: true });

  messages.addEventListener('scroll', noticeReader, { passive: true });
  // Before the scroll event: a glide would win against the first turn of the wheel.
  messages.addEventListener('wheel', ({ deltaY }) => deltaY < 0 && leave(), { passive: true });
  byId('ai-to-newest')?.addEventListener('click', glideToNewest);
}

/** Only the reader moves up; when the list shrinks, that ends at the end again. */
function noticeReader(): void {
  const top = list!.scrollTop;
  const way = wayToEnd();
  if (way > 1 && top < lastTop) following = false;
  else if (way <= NEAR) following = true;
  lastTop = top;
  showWayBack();
}

function leave(): void {
  if (list!.scrollTop > 0) following = false;
}

function showWayBack(): void {
  const button = byId('ai-to-newest');
  const hidden = following || wayToEnd() < list!.clientHeight / 2;
  if (button && button.hidden !== hidden) button.hidden = hidden;
}

/** Text that is being selected must not run away. */
function hasSelection(): boolean {
  const selection = getSelection();
  return !!selection && !selection.isCollapsed && list!.contains(selection.anchorNode);
}

function glide(): void {
  if (gliding) return;
  gliding = true;
  requestAnimationFrame(step);
}

function step(): void {
  gliding = false;
  const way = wayToEnd();
  if (!following || way <= 0 || hasSelection()) return;
  const jumps = Motion.reduce || way > list!.clientHeight;
  list!.scrollTop += jumps ? way : Math.ceil(way * GLIDE);
  lastTop = list!.scrollTop;
  if (!jumps) glide();
}

/** For what the user has just sent. */
export function glideToNewest(): void {
  following = true;
  glide();
}

/** At once, before a page is seen. */
export function scrollToBottom(): void {
  if (!list) return;
  following = true;
  list.scrollTop = list.scrollHeight;
  lastTop = list.scrollTop;
  showWayBack();
}
