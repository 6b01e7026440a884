import { render, type TemplateResult } from 'lit-html';
import { el } from '../../../../base/dom/page/elements';

/** One page of the guide. Its demonstration begins with each visit, and ends with the scene that it was given. */
export interface GuidePage {
  title: string;
  lead: string;
  body: HTMLElement;
  enter?: () => void;
  leave?: () => void;
}

export function bodyOf(view: TemplateResult, className = ''): HTMLElement {
  const body = el('div', { class: `guide-body ${className}` });
  render(view, body);
  return body;
}

export const part = <E extends HTMLElement = HTMLElement>(body: HTMLElement, selector: string): E =>
  body.querySelector<E>(selector)!;
