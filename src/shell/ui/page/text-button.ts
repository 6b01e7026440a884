import { el } from '../../../base/dom/page/elements';

/** A small button. `look`: what it has besides, such as "btn-quiet". */
export function textButton(label: string, act: (event: MouseEvent) => unknown, look = ''): HTMLButtonElement {
  const button = el('button', { class: `btn btn-sm ${look}`.trimEnd(), type: 'button' }, label);
  button.addEventListener('click', act);
  return button;
}
