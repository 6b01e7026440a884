// What finds fields in the page itself, as text: the main process knows no documents.

export const TEXT_FIELDS =
  'textarea, [contenteditable]:not([contenteditable="false"]), input:not([type="button"], [type="submit"], ' +
  '[type="reset"], [type="image"], [type="checkbox"], [type="radio"], [type="file"], [type="hidden"])';

/**
 * Fields that are switched, not typed into. FIND_FIELDS splices this text between single quotes,
 * so it must not contain one. It matters twice there. A label without words whose control matches
 * stands in for that control, which may have no size itself. For clicks, a name belongs to the
 * tick before it unless the line ends with a field: in "☐ A ☐ B" the rightmost part is the text B,
 * so A means the first tick and B the second, while "A ☐ B ☐" goes on to the general rules, which
 * find the tick after each name.
 */
export const TICKS = '[type=checkbox], [type=radio], [role=switch], [role=checkbox], [role=radio]';

/**
 * The `wanted` fields that a person would take for some words: those that bear them as a name, and those beside which
 * the words stand. Several are as likely as each other. Without words: all. `isForClick`: only by all of a name, in its line.
 */
export const FIND_FIELDS = String.raw`({ wanted, words, isForClick }) => {
  const FIELDS = 'input:not([type=hidden], [type=submit], [type=button], [type=reset], [type=image]), textarea, select, ' +
    '[contenteditable]:not([contenteditable=false]), [role=switch], [role=checkbox], [role=radio]';
  const TICKS = '${TICKS}';
  const BUTTONS = 'button, [role=button], [type=submit], [type=button], [type=image]';
  const ICONS = 'i, svg *, [class*=icon i], [aria-hidden=true]';
  const SEARCHES = '[type=search], [role=searchbox], [role=search] *, [placeholder*=搜], [placeholder*=search i], ' +
    '[id*=search i], [name*=search i], [name*=keyword i], [name=q], [name=wd], [name=query], ' +
    '[class*=search i], [class*=search i] > *, [class*=search i] > * > *';

  // Words. "* 1. 请输入您的姓名（必填）：" is 姓名; "必填" and "请用真实姓名，以后不能改" name nothing.
  const withoutRemarks = (text) => text.replace(/[（(［[【][^）)］\]】]*[）)］\]】]/g, '');
  const SAYS_MORE = /[\p{L}\p{N}].*[，。！？,!?…]|^\s*请|必[填須须選选]|选填|可选|optional|required/iu;
  const UNITS = /^(年|月|日|时|分|秒|天|岁|元|万元|米|厘米|平米|公斤|个|件|人|次|cm|kg|m)$/;
  const isName = (text) => {
    const words = withoutRemarks(text);
    return /\p{L}/u.test(words) && !SAYS_MORE.test(words) && !UNITS.test(words.trim());
  };
  const nameIn = (text) => {
    const bare = withoutRemarks(text ?? '').replace(/^[\s*]*\d+\s*[.、．]/, '');
    const letters = bare.replace(/[^\p{L}\p{N}]/gu, '').toLowerCase();
    const name = letters.replace(/^(请?(输入|填写)|(please)?enter(your)?)?([您你]的)?/, '').replace(/(输入)?[框栏]$/, '');
    return name || letters;
  };

  // The page as it is shown, also inside components.
  const [texts, fields, parents] = [[], [], new Map()];
  const isShown = (element) => {
    const { width, height, right, bottom } = element.getBoundingClientRect();
    const isOnPage = width > 0 && height > 0 && right + scrollX > 0 && bottom + scrollY > 0;
    return isOnPage && element.checkVisibility({ visibilityProperty: true });
  };
  /** Its label draws it, while the field itself has no size. */
  const isDrawnTick = (node) => node.matches('label') && node.control?.matches(TICKS) && !node.innerText.trim();
  const isEditorPage = ({ contentDocument: page }) => page?.designMode === 'on' || page?.body?.isContentEditable;
  const read = (node, parent) => {
    parents.set(node, parent);
    if (node.nodeType === Node.TEXT_NODE) texts.push({ node, text: node.data });
    if (node.nodeType !== Node.ELEMENT_NODE) return;
    if (!node.checkVisibility() && getComputedStyle(node).display !== 'contents') return;
    if (node.matches(FIELDS) || node.matches(wanted) || isEditorPage(node) || isDrawnTick(node))
      return isShown(node) && fields.push(node);
    if (node.matches(BUTTONS) && !node.innerText?.trim())
      texts.push({ node, text: node.value || node.ariaLabel || node.title || node.alt || '' });
    const slotted = node.assignedNodes?.() ?? [];
    for (const child of slotted.length > 0 ? slotted : (node.shadowRoot ?? node).childNodes) read(child, node);
  };
  read(document.body, null);
  const takesText = document.createElement('textarea').matches(wanted);
  const isWanted = (field) =>
    field.matches(wanted) || (takesText && isEditorPage(field)) || (isDrawnTick(field) && field.control.matches(wanted));
  if (!words) return fields.filter(isWanted);

  const isIn = (node, box) => node === box || (parents.has(node) && isIn(parents.get(node), box));
  const isButton = (node) => (node.closest ? node : node.parentElement).closest(BUTTONS);
  const labelsOf = (field) => {
    const ids = (field.getAttribute('aria-labelledby') ?? '').split(/\s+/).filter(Boolean);
    return [...(field.labels ?? []), ...ids.flatMap((id) => field.getRootNode().getElementById(id) ?? [])];
  };
  /** The names that a field bears itself, some drawn by its style. */
  const ownNames = (field) => {
    const drawn = [field, field.firstElementChild].filter(Boolean).flatMap((part) => [
      getComputedStyle(part, '::before').content.replace(/^(none|normal)$/, ''),
      ...[...part.attributes].filter(({ name }) => name.includes('placeholder')).map(({ value }) => value),
    ]);
    const labels = labelsOf(field).map((label) => label.textContent);
    // Choices that can be filtered call themselves a search, too.
    const purpose = field.matches(SEARCHES) && !field.readOnly && labels.length === 0 ? ['搜索', 'search'] : [];
    // Old pages write a hint into the field itself.
    const hint = !isForClick && field.type !== 'password' && field.value === field.defaultValue ? field.value : '';
    return [...drawn, ...labels, ...purpose, hint, field.ariaLabel, field.title].map(nameIn).filter(Boolean);
  };

  // Places.
  const places = new Map();
  const placeOf = (node) => {
    if (!places.has(node)) {
      const range = document.createRange();
      range.selectNodeContents(node);
      const isText = node.nodeType === Node.TEXT_NODE || !node.matches(FIELDS + ', iframe, ' + BUTTONS);
      const { left, top, right, bottom } = (isText ? range : node).getBoundingClientRect();
      places.set(node, { left, top, right, bottom, x: (left + right) / 2, y: (top + bottom) / 2 });
    }
    return places.get(node);
  };
  const isInLine = (one, other) => {
    const [a, b] = [placeOf(one), placeOf(other)];
    return Math.min(a.bottom, b.bottom) - Math.max(a.top, b.top) > Math.min(a.bottom - a.top, b.bottom - b.top) / 2;
  };
  const isBetween = (node, one, other) =>
    isInLine(node, one) && (placeOf(node).x - placeOf(one).x) * (placeOf(node).x - placeOf(other).x) < 0;
  const isOver = ({ x, y }, { left, top, right, bottom }) => left < x && x < right && top < y && y < bottom;
  /** How far a field is below a text, and out of its column. */
  const drop = (text, field) => {
    const [from, to] = [placeOf(text), placeOf(field)];
    const aside = Math.min(Math.abs(to.left - from.left), Math.abs(to.x - from.x));
    return to.top < from.bottom - 3 ? Infinity : 3 * (to.top - from.bottom) + aside;
  };
  const cellOf = (node) => {
    const cell = (node.closest ? node : node.parentElement).closest('td, th, [role=columnheader], [role=gridcell]');
    return cell?.getBoundingClientRect();
  };
  const nearest = (nodes, distance) =>
    nodes.reduce((best, node) => (best && distance(best) <= distance(node) ? best : node), undefined);

  const names = texts
    .filter(({ node, text }) => isName(text) && !node.parentElement.matches(ICONS))
    .map(({ node }) => node);
  /** Whether a name stands before a field, in its line. */
  const isNamed = (field) => {
    const before = names.filter((name) => placeOf(name).x < placeOf(field).x && isInLine(name, field));
    return before.some((name) => !fields.some((other) => isBetween(other, name, field)));
  };

  /** Behind a text, or before it; both where one can't tell. */
  const besideOf = (text, line, others) => {
    const free = line.filter((field) => isWanted(field) && !others.some((name) => isBetween(name, text, field)));
    const distance = (field) => Math.abs(placeOf(field).x - placeOf(text).x);
    const after = free.filter((field) => placeOf(field).x > placeOf(text).x);
    const behind = nearest(after, distance);
    const before = nearest(free.filter((field) => !after.includes(field)), distance);
    if (isButton(text) || UNITS.test(nameIn(text.textContent))) return [before ?? behind].filter(Boolean);
    const alike = after.filter((field) => field === behind || ownNames(field).length === 0);
    // Names stand behind their fields where a line begins with a field and ends with a name.
    const plain = others.filter((name) => isInLine(name, text) && !isButton(name) && !name.parentElement.closest('a'));
    const parts = [...line, text, ...plain];
    const [first, last] = [nearest(parts, (part) => placeOf(part).x), nearest(parts, (part) => -placeOf(part).x)];
    // Those of ticks do so unless the line ends with one.
    if (isForClick && (before ?? behind)?.matches(TICKS) && !line.includes(last)) return [before].filter(Boolean);
    if (!before || ownNames(before).length > 0) return alike;
    const isNearBefore = !behind || placeOf(text).left - placeOf(before).right <= placeOf(behind).left - placeOf(text).right;
    if (line.includes(last)) return isNamed(before) ? alike : [before, ...alike];
    if (line.includes(first) || last === text) return [before];
    return isNearBefore ? [before, ...alike] : alike;
  };
  /** In the column of a table that a text heads: one in each row, down to the next name. */
  const columnOf = (text, near, others) => {
    const head = cellOf(text);
    const isUnder = (cell) =>
      cell && cell.top > head.top && Math.abs(cell.left - head.left) < 3 && Math.abs(cell.right - head.right) < 3;
    const heads = others.map(placeOf).filter(({ x, top }) => head && head.left < x && x < head.right && top > head.top);
    const isNext = (field) => !heads.some(({ top }) => top < placeOf(field).top);
    return head ? near.filter((field) => isWanted(field) && isUnder(cellOf(field)) && isNext(field)) : [];
  };
  /** In the next row, unless another name is nearer, or a value that is only shown. */
  const belowOf = (text, near, others) => {
    const next = nearest(near, (field) => drop(text, field));
    const row = near.filter((field) => isWanted(field) && isInLine(field, next));
    const below = nearest(row, (field) => drop(text, field));
    if (!below || drop(text, below) === Infinity || isNamed(below)) return [];
    const isValue = ({ node, text: value }) => /^\P{L}*\p{N}\P{L}*$/u.test(value) && placeOf(node).top > placeOf(text).y;
    const between = [...others.filter((name) => !isButton(name)), ...texts.filter(isValue).map(({ node }) => node)];
    return between.some((part) => drop(part, below) < drop(text, below)) ? [] : [below];
  };

  /** The fields that a text may name, in the smallest box around both. */
  const fieldsOf = (text) => {
    const labelled = fields.filter((field) => labelsOf(field).some((label) => isIn(text, label) || isIn(label, text)));
    if (labelled.some(isWanted)) return labelled.filter(isWanted);
    let box = text;
    while (box && !fields.some((field) => isWanted(field) && isIn(field, box))) box = parents.get(box);
    const near = fields.filter((field) => isIn(field, box));
    const others = names.filter((name) => isIn(name, box) && !isIn(name, text));

    const under = near.filter((field) => isWanted(field) && isOver(placeOf(text), placeOf(field)));
    const line = near.filter((field) => isInLine(field, text));
    const ways = [() => under, () => besideOf(text, line, others)];
    if (line.length === 0 && !isForClick) ways.push(() => columnOf(text, near, others), () => belowOf(text, near, others));
    for (const way of ways) if (way().length > 0) return way();
    return near.length === 1 && others.length === 0 ? near : [];
  };

  const looked = nameIn(words);
  /** The smallest part of the page that is all of the name, whose letters may stand apart. */
  const wholeName = ({ node, text }) => {
    let [part, name] = [node, nameIn(text)];
    while (name && name !== looked && looked.includes(name)) {
      part = parents.get(part);
      name = nameIn(part?.textContent);
    }
    return name === looked ? [part] : [];
  };
  const isLonger = (name) => name.includes(looked);
  const isNearlyWhole = ({ text }) =>
    isName(text) && isLonger(nameIn(text)) && nameIn(text).length - looked.length <= Math.max(4, looked.length);
  const find = (isMeant, bearers) => {
    const own = fields.filter((field) => isWanted(field) && ownNames(field).some(isMeant));
    // What stands everywhere names nothing.
    const named = bearers.length > 40 || !fields.some(isWanted) ? [] : bearers.flatMap(fieldsOf);
    return [...new Set([...own, ...named])];
  };
  const longer = texts.filter(isNearlyWhole).map(({ node }) => node);
  const whole = find((name) => name === looked, [...new Set(texts.flatMap(wholeName))]);
  const found = whole.length > 0 || isForClick ? whole : find(isLonger, longer);
  if (found.length < 2) return found;

  /** By a dialog. */
  const isCovered = (field) => {
    field.scrollIntoView({ block: 'nearest', behavior: 'instant' });
    const { left, top, right, bottom } = field.getBoundingClientRect();
    const there = field.getRootNode().elementsFromPoint((left + right) / 2, (top + bottom) / 2);
    return there.slice(0, Math.max(there.indexOf(field), 0)).some((element) => {
      const over = element.getBoundingClientRect();
      const isLarger = over.left <= left && over.top <= top && over.right >= right && over.bottom >= bottom;
      return isLarger && !element.contains(field);
    });
  };
  const free = found.filter((field) => !isCovered(field));
  return free.length > 0 ? free : found;
}`;

/** What a choice offers. */
export const OPTIONS_OF = `({ options }) =>
  [...options].map(({ text, disabled }) => text.trim() + (disabled ? '（现在不能选）' : '')).join('、')`;

/** A selector that leads to one element alone, through components, too, with its words and those before it. */
export const NAME_OF = `(element) => {
  const selectorOf = (node) => {
    const root = node.getRootNode();
    const isAlone = (selector) => root.querySelectorAll(selector).length === 1;
    const named = ['id', 'name', 'placeholder', 'aria-label']
      .filter((name) => node.getAttribute(name))
      .map((name) => node.localName + '[' + name + '=' + JSON.stringify(node.getAttribute(name)) + ']');
    const pathTo = (part) => {
      const alike = [...(part.parentNode?.children ?? [])].filter(({ localName }) => localName === part.localName);
      const own = part.localName + (alike.length > 1 ? ':nth-of-type(' + (alike.indexOf(part) + 1) + ')' : '');
      return isAlone(own) || !part.parentElement ? own : pathTo(part.parentElement) + ' > ' + own;
    };
    return (root.host ? selectorOf(root.host) + ' ' : '') + (named.find(isAlone) ?? pathTo(node));
  };
  let before = '';
  const texts = document.createTreeWalker(element.getRootNode(), NodeFilter.SHOW_TEXT);
  texts.currentNode = element;
  while (before.length < 20 && texts.previousNode()) {
    const { data, parentElement } = texts.currentNode;
    if (parentElement?.checkVisibility()) before = (data.trim() + ' ' + before).trim();
  }
  const own = element.matches('input, textarea, select, [contenteditable]') ? '' : element.innerText?.trim().slice(0, 20);
  const place = [own && '「' + own + '」', before && '在「' + before.slice(-20) + '」后面'].filter(Boolean).join('，');
  return selectorOf(element) + (place && '（' + place + '）');
}`;
