import { isComposing } from './keys';

let newest = new AbortController();

/**
 * For what will show itself over the page, once `coming` is there. False: Escape has taken it back meanwhile, and closed
 * nothing that lies below, or something else was asked for since.
 */
export async function isStillWanted(coming: Promise<unknown>): Promise<boolean> {
  newest.abort();
  const wish = new AbortController();
  const { signal } = wish;
  newest = wish;
  const onKey = (event: KeyboardEvent): void => {
    if (event.key !== 'Escape' || isComposing(event)) return;
    event.stopImmediatePropagation();
    wish.abort();
  };
  window.addEventListener('keydown', onKey, { capture: true, signal });
  try {
    await coming;
    return !signal.aborted;
  } finally {
    wish.abort();
  }
}
