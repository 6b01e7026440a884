/** Parts of the frame that are used to choose a page: nobody stays there for their own sake. */
const CHOOSERS = '.top-navbar, .nav-drawer, .navbar-nav-menu';

const isShown = (element: Element): boolean => element.checkVisibility();

/** Whether the keyboard is free: it was on what is gone, or on a dialog that is gone or just leaving. */
export function isFocusFree(): boolean {
  const focused = document.activeElement;
  return !focused || focused === document.body || focused.closest('.modal:not(.show), .modal.leaving') !== null;
}

/**
 * A page that was chosen takes the focus at its heading: whoever hears the page is told where they are, and the keys work
 * there. Whoever has turned to something else meanwhile, such as a field or a dialog, stays with that.
 */
export function focusPage(section: HTMLElement): void {
  const focused = document.activeElement;
  if (focused && focused !== document.body && isShown(focused) && !focused.closest(CHOOSERS)) return;
  const place = [...section.querySelectorAll<HTMLElement>('h1')].find(isShown) ?? section;
  place.tabIndex = -1;
  place.focus({ preventScroll: true });
}
