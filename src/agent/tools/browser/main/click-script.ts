// What clicks need to know of the page, as text: the main process knows no documents.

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
  if (element.contains(there) || there.contains(element) || there.closest('label')?.control === element) return '';
  let cover = there;
  while (cover.parentElement && !cover.parentElement.contains(element)) cover = cover.parentElement;
  // Some fields are made of layers.
  if ([cover, cover.parentElement].every((part) => part?.getBoundingClientRect().height < 60)) return '';
  const words = cover.innerText?.trim().replace(/\\s+/g, ' ').slice(0, 40);
  return '它被' + (words ? '「' + words + '」' : '一层没有文字的东西') + '挡住了，要先把那个关掉';
}`;

/**
 * Which of some elements one presses after filling in a field: a namesake in the same form, or else behind the field, the
 * nearest. One before it gives way to a button of the form that bears more words. -1: none bears these alone.
 */
export const NEXT_TO_PRESS = `(elements, { field, whole }) => {
  const boxes = [];
  for (let box = field; box; box = box.parentNode ?? box.host) boxes.push(box);
  const form = field.closest('form');
  const isPressed = (element) =>
    element.matches('button, a, input, label, summary, [role], [onclick], [tabindex]') ||
    getComputedStyle(element).cursor === 'pointer';
  const known = elements.filter(isPressed).map((element) => ({
    element,
    isWhole: whole.test((element.innerText || element.value || element.ariaLabel || element.title || '').trim()),
    isInForm: form !== null && (form.contains(element) || element.form === form),
    isBehind: (field.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_FOLLOWING) > 0,
    distance: boxes.findIndex((box) => box.contains(element)),
  }));
  const nearest = (some) =>
    some.sort((a, b) => b.isInForm - a.isInForm || b.isBehind - a.isBehind || a.distance - b.distance)[0];
  const best = nearest(known.filter(({ isWhole }) => isWhole));
  if (!field.isConnected || !best) return -1;
  const isFormButton = ({ element, isInForm, isBehind, distance }) =>
    element.matches('button, [type=submit], [role=button]') && isBehind && (isInForm || distance < best.distance);
  const longer = best.isInForm || best.isBehind ? undefined : nearest(known.filter(isFormButton));
  return elements.indexOf((longer ?? best).element);
}`;
