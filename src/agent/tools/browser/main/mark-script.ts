// What knows in a page what can be used there, as text: the main process knows no documents.

/** Where a page keeps which number leads to which element. Its numbers go on from those of the pages before it. */
export const REFERENCES = `(globalThis[Symbol.for('references')] ??= { numbers: new WeakMap(), elements: new Map() })`;

/** `kindOf` an element, whether it `isShown`, and its mark, such as "[e5 输入框＝小满]"; new ones are numbered from `next`. */
export const MARKS = String.raw`
const { numbers, elements } = ${REFERENCES};
const FIELDS = 'input, textarea, select';
const ICONS = '[class*=icon i]';
const TICKS = '[type=checkbox], [type=radio]';
const TYPES = { checkbox: '勾选框', radio: '单选框', password: '密码框', range: '滑块', file: '文件框',
  submit: '按钮', button: '按钮', reset: '按钮', image: '按钮' };
const ROLES = { button: '按钮', link: '', tab: '标签页', menuitem: '', menuitemcheckbox: '勾选框', menuitemradio: '单选框',
  option: '选项', treeitem: '', checkbox: '勾选框', radio: '单选框', switch: '开关', combobox: '点选框', textbox: '输入框',
  searchbox: '输入框', spinbutton: '输入框', slider: '滑块' };
const MAX_VALUE = 200;

// What can be used.
const isShown = (element) => {
  const { width, height, right, bottom } = element.getBoundingClientRect();
  const isOnPage = width > 1 && height > 1 && right + scrollX > 0 && bottom + scrollY > 0;
  return isOnPage && element.checkVisibility({ visibilityProperty: true });
};
/** The tick that an element draws: that of its label, or the one before it. */
const drawnTick = (element) => {
  const tick = element.localName === 'label' ? element.control : element.previousElementSibling;
  return tick?.matches(TICKS) && !isShown(tick) ? tick : null;
};
const isEditor = (element) =>
  element === document.body && document.designMode === 'on'
    ? true
    : element.isContentEditable && !element.parentElement?.isContentEditable;
const isPointedAt = (element, { cursor }) =>
  cursor === 'pointer' && (!element.parentElement || getComputedStyle(element.parentElement).cursor !== 'pointer');
/** What it is called; undefined: it can't be used. */
const kindOf = (element, style) => {
  const role = element.getAttribute('role');
  if (element.localName === 'select') return '下拉框';
  if (element.matches('input, textarea')) {
    const kind = TYPES[element.type] ?? '输入框';
    return kind === '输入框' && element.readOnly ? '点选框' : role === 'switch' ? '开关' : kind;
  }
  if (isEditor(element)) return '输入框';
  if (element.matches('button, summary') && !(role in ROLES)) return '按钮';
  if (role in ROLES) return ROLES[role];
  const isUsed = element.matches('a[href], [onclick]') || isPointedAt(element, style);
  const tick = (isUsed || element.localName === 'label') && drawnTick(element);
  if (tick) return tick.getAttribute('role') === 'switch' ? '开关' : TYPES[tick.type];
  return isUsed && element.localName !== 'label' ? '' : undefined;
};

// Its mark.
const oneLine = (words) => (words ?? '').trim().replace(/\s+/g, ' ');
const cut = (words, max) => (words.length > max ? words.slice(0, max) + '…' : words);
/** So that it is clear where a mark ends. */
const quoted = (value) => (/[[\]]/.test(value) ? '「' + value + '」' : value);
const headOf = (element) => {
  const cell = element.closest('td');
  const head = cell?.closest('table').rows[0]?.cells[cell.cellIndex];
  return head?.localName === 'th' ? head.innerText : '';
};
/** Hints that a style draws into an empty editor. */
const drawnHint = (element) => {
  const drawn = [element, element.firstElementChild].map((part) => part && getComputedStyle(part, '::before').content);
  return drawn.map((hint) => /^"(.+)"$/.exec(hint ?? '')?.[1]).find(Boolean);
};
const nameOf = (element) => {
  const names = [element.ariaLabel, element.placeholder, element.title, element.alt];
  if (element.matches(FIELDS)) names.push(headOf(element));
  else if (element.isContentEditable) names.push(drawnHint(element));
  else {
    const inside = element.querySelector('[aria-label], [title], [alt]');
    const icon = element.matches(ICONS) ? element : element.querySelector(ICONS);
    names.push(inside?.ariaLabel, inside?.title, inside?.alt, icon?.getAttribute('class'));
  }
  return cut(oneLine(names.find((name) => name?.trim())), 40);
};
const valueOf = (element, kind) => {
  if (element.localName === 'input' && (kind === '按钮' || element.type === 'file')) return '';
  const tick = element.matches(TICKS) ? element : drawnTick(element);
  const state = ['aria-checked', 'aria-selected', 'aria-pressed'].some((name) => element.getAttribute(name) === 'true');
  if (tick ? tick.checked : state) return '✓';
  if (tick || !element.matches(FIELDS)) return '';
  if (element.localName === 'select') return [...element.selectedOptions].map((option) => oneLine(option.text)).join('、');
  const isSecret = element.type === 'password' || getComputedStyle(element).webkitTextSecurity !== 'none';
  return isSecret ? element.value && '已填' : cut(oneLine(element.value), MAX_VALUE);
};
const choicesOf = ({ localName, options }) => {
  if (localName !== 'select') return '';
  const others = [...options].filter(({ selected }) => !selected).map((option) => quoted(oneLine(option.text)));
  return others.length > 0 ? '；可选 ' + cut(others.join('/'), MAX_VALUE) : '';
};
const numberOf = (element) => {
  if (!numbers.has(element)) {
    numbers.set(element, next);
    elements.set(next, new WeakRef(element));
    next++;
  }
  return numbers.get(element);
};
const markOf = (element, kind, name) => {
  const value = valueOf(element, kind);
  const isOff = element.matches(':disabled, [aria-disabled=true]');
  const words = [kind, name && quoted(name)].filter(Boolean).join(' ') + (value && '＝' + quoted(value));
  return '[e' + numberOf(element) + (words && ' ' + words) + choicesOf(element) + (isOff ? '；现在不能用' : '') + ']';
};
`;
