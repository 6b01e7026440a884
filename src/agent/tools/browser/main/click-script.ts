// What clicks need to know of the page, as text: the main process knows no documents.

import { NAME_OF, TICKS } from './field-script';
import { OWN_ADDRESS } from './page-scripts';

const PRESSED_ROLES = ['button', 'link', 'tab', 'menuitem', 'option', 'switch', 'checkbox', 'radio']
  .map((role) => `[role=${role}]`)
  .join(', ');

/** Why an element can't be pressed; "" when it can. */
export const OBSTACLE = `(element) => {
  const label = element.closest('label');
  const isDisabled = (part) => part?.closest(':disabled, [aria-disabled=true]');
  const disabled = '它现在还不能点（是灰的），可能要先勾选同意，或者把别的填完';
  if (isDisabled(element) || isDisabled(label?.control)) return disabled;
  element.scrollIntoView({ block: 'center', behavior: 'instant' });
  const { left, top, width, height } = element.getBoundingClientRect();
  const there = element.getRootNode().elementFromPoint(left + width / 2, top + height / 2);
  if (!there) return '它在看得见的范围外面，点不到';
  const isSkipped = getComputedStyle(element).pointerEvents === 'none';
  if (isSkipped && !there.closest('a, button, label, [role=button], [onclick]')) return disabled;
  const isOfOneLabel = there === label?.control || there.closest('label')?.control === element;
  if (element.contains(there) || there.contains(element) || isOfOneLabel) return '';
  // A card's own link may lie over its words.
  const link = there.closest('a');
  if (link?.offsetParent?.contains(element) && link.offsetParent !== document.body && !link.innerText.trim()) return '';
  let cover = there;
  while (cover.parentElement && !cover.parentElement.contains(element)) cover = cover.parentElement;
  // Some fields are made of layers, which bear no other link or button.
  const isLayer = [cover, cover.parentElement].every((part) => part?.getBoundingClientRect().height < 60);
  if (isLayer && !there.closest('a, button')?.innerText.trim()) return '';
  const words = cover.innerText?.trim().replace(/\\s+/g, ' ').slice(0, 40);
  return '它被' + (words ? '「' + words + '」' : '一层没有文字的东西') + '挡住了，要先把那个关掉';
}`;

/** Whether something looks like more than words. */
const IS_PRESSED = `(element) =>
  getComputedStyle(element).cursor === 'pointer' ||
  element.closest('a, button, input, textarea, select, label, summary, [onclick], [tabindex="0"], ${PRESSED_ROLES}') !== null`;

/** Of some elements that bear the same words, which ones a person may mean. Those that lead to one address are one. */
export const LIKELY = `(elements, onlyPressed) => {
  const [isPressed, obstacleOf] = [${IS_PRESSED}, ${OBSTACLE}];
  const better = (some, isBetter) => (some.some(isBetter) ? some.filter(isBetter) : some);
  const outer = elements.filter((element) => !elements.some((other) => other !== element && other.contains(element)));
  const pressed = onlyPressed ? outer.filter(isPressed) : better(outer, isPressed);
  if (pressed.length < 2) return pressed.map((element) => elements.indexOf(element));
  const inDialog = better(pressed, (element) => element.closest(':modal, [aria-modal=true]'));
  const free = better(inDialog, (element) => !obstacleOf(element));
  const addressOf = ({ href }) => (/^http[^#]*(#.+)?$/.test(href) ? href : undefined);
  const isFirst = (element, at) =>
    !addressOf(element) || free.findIndex((other) => addressOf(other) === addressOf(element)) === at;
  return free.filter(isFirst).map((element) => elements.indexOf(element));
}`;

/** The first of some elements, or while a dialog covers it, the first that is free. */
export const FIRST_FREE = `([first, ...others]) =>
  first.matches(':disabled, [aria-disabled=true]')
    ? 0
    : Math.max([first, ...others].findIndex((element) => !(${OBSTACLE})(element)), 0)`;

/** What the page's text doesn't show after a click: the state of a tick, and that the element may be no button. */
export const OUTCOME = `(element) => {
  if (!element.isConnected) return '';
  const address = element.closest('a')?.href;
  if (address && !${OWN_ADDRESS}.test(address)) return '这个链接要用别的程序打开（' + address + '），这里打不开';
  const isPressed = ${IS_PRESSED};
  const tick = element.closest('${TICKS}') ?? element.closest('label')?.control;
  if (tick?.matches('${TICKS}')) return (tick.checked ?? tick.ariaChecked === 'true') ? '它现在是选中的' : '它现在没有选中';
  return isPressed(element) ? '' : '点到的不像按钮或链接，如果页面没有变化，就换一个目标';
}`;

/** Hears which fields the browser finds wrong, for which it doesn't send a form. */
export const WATCH_CHECKS = `() => {
  const wrong = [];
  const hear = ({ target }) => wrong.push(target);
  addEventListener('invalid', hear, true);
  const tell = () => {
    removeEventListener('invalid', hear, true);
    const [field] = wrong;
    return field ? '有一栏没有通过检查：' + (${NAME_OF})(field) + '：' + field.validationMessage : '';
  };
  return { tell };
}`;

/**
 * Which of some elements one presses after filling in a field: a namesake in the same form, or else behind the field, the
 * nearest. One before it gives way to a button of the form that bears more words. -1: none bears these alone.
 */
export const NEXT_TO_PRESS = `(elements, { field, name }) => {
  const boxes = [];
  for (let box = field; box; box = box.parentNode ?? box.host) boxes.push(box);
  const form = field.closest('form');
  const known = elements.filter(${IS_PRESSED}).map((element) => ({
    element,
    isWhole: name.test((element.innerText || element.value || element.ariaLabel || element.title || '').trim()),
    isInForm: form !== null && (form.contains(element) || element.form === form),
    isBehind: (field.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) > 0,
    distance: boxes.findIndex((box) => box.contains(element)),
  }));
  const nearest = (some) =>
    some.sort((a, b) => b.isInForm - a.isInForm || b.isBehind - a.isBehind || a.distance - b.distance)[0];
  const whole = known.filter(({ isWhole }) => isWhole);
  const best = nearest(whole);
  if (!field.isConnected || !best) return -1;
  // One of many alike that only stand somewhere behind the field doesn't belong to it.
  const isAlike = ({ element, isBehind, distance }) =>
    !best.element.contains(element) && isBehind === best.isBehind && distance === best.distance;
  if (!best.isInForm && best.distance > 1 && whole.some(isAlike)) return -1;
  const isFormButton = ({ element, isInForm, isBehind, distance }) =>
    element.matches('button, [type=submit], [role=button]') && isBehind && (isInForm || distance < best.distance);
  const longer = best.isInForm || best.isBehind ? undefined : nearest(known.filter(isFormButton));
  return elements.indexOf((longer ?? best).element);
}`;
