const SVG = 'http://www.w3.org/2000/svg';

type Child = Node | string | null | undefined | false;
type Attributes = Record<string, string | number | boolean | null | undefined>;

function fill<E extends Element>(element: E, attributes: Attributes, children: Child[]): E {
  for (const [name, value] of Object.entries(attributes)) {
    if (value === true) element.setAttribute(name, '');
    else if (value !== false && value != null) element.setAttribute(name, String(value));
  }
  for (const child of children) if (child) element.append(child);
  return element;
}

/** Builds an element; texts become text nodes, never markup. */
export function el<K extends keyof HTMLElementTagNameMap>(
  tag: K,
  attributes: Attributes = {},
  ...children: Child[]
): HTMLElementTagNameMap[K] {
  return fill(document.createElement(tag), attributes, children);
}

export function svg<K extends keyof SVGElementTagNameMap>(
  tag: K,
  attributes: Attributes = {},
  ...children: Child[]
): SVGElementTagNameMap[K] {
  return fill(document.createElementNS(SVG, tag), attributes, children);
}

/** An element of the page by its id, or null when the page lacks it or it is of another kind. */
export function byId<E extends HTMLElement = HTMLElement>(id: string, kind?: new () => E): E | null {
  const element = document.getElementById(id);
  return element && (!kind || element instanceof kind) ? (element as E) : null;
}

/** Shows whether a button is chosen or switched on, also to who hears the page. */
export function setPressed(button: Element, isOn: boolean): void {
  button.classList.toggle('active', isOn);
  button.setAttribute('aria-pressed', String(isOn));
}

/** Shows among entries that lead to places which of them one is at, also to who hears the page. */
export function setCurrent(entry: Element, isHere: boolean): void {
  entry.classList.toggle('active', isHere);
  if (isHere) entry.setAttribute('aria-current', 'page');
  else entry.removeAttribute('aria-current');
}

export function setText(id: string, text: string): void {
  const element = byId(id);
  if (element) element.textContent = text;
}

export function onClick(id: string, act: (event: MouseEvent) => void): void {
  byId(id)?.addEventListener('click', act);
}
