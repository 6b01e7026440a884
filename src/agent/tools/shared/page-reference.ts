import { trimmed } from '../../../base/data/shared/text';

/** An element of a web page as the model names it. */
export interface Target {
  selector?: unknown;
  text?: unknown;
}

/** The number of "ref=e12", however it is written; undefined for anything else. On a page "e4" may be a word. */
export function referenceIn({ selector, text }: Target): number | undefined {
  const reference =
    /^\[?(?:(?:aria-)?ref=)?e(\d+)\]?$/.exec(trimmed(selector)) ?? /^(?:\[|ref=)e(\d+)\]?$/.exec(trimmed(text));
  return reference ? Number(reference[1]) : undefined;
}
