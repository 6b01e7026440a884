import { Parser } from 'htmlparser2';
import { Formula } from './formulas';
import { type Leftover, LeftoverFinder } from './leftovers';
import { type Sign, signOfIcon, signOfPicture } from './signs';

/** What stands around a stretch of text: `open` before its first word, `close` right behind its last one. */
export interface Mark {
  readonly open?: string;
  readonly close?: string;
}

export interface Picture {
  /** Its address; "" for none that could be loaded. */
  readonly picture: string;
  readonly sign: Sign | null;
}

/** An element that begins a line of its own, or one that may be left out. */
export interface Block {
  readonly tag: string;
  readonly id: string;
  readonly classes: string;
  readonly parent: Block | null;
  readonly leftover: Leftover | null;
  readonly parts: Part[];
  /** Of a table's cell: how far it reaches. */
  readonly covers: { columns: number; rows: number };
  /** Of a form: something is to be typed or chosen in it. */
  asks: boolean;
  /** Characters outside and inside of links, with those of all blocks within. */
  plain: number;
  linked: number;
  /** Characters of its sentences, less twice those of links that stand alone. */
  worth: number;
}

export type Part = string | Mark | Picture | Block;

export const isBlock = (part: Part): part is Block => typeof part === 'object' && (part as Block).parts !== undefined;

export interface PageTree {
  /** In the order of the page; the first one holds all others. */
  blocks: [Block, ...Block[]];
  /** Of the element `title` and the meta tag "og:title"; "" without any. */
  title: string;
  shareTitle: string;
  /** The page says so in its meta tags. */
  isArticle: boolean;
}

const words = (text: string): Set<string> => new Set(text.split(' '));

export const BLOCK_TAGS = words(
  'address article aside blockquote caption center dd details dialog div dl dt fieldset figcaption figure footer form ' +
    'h1 h2 h3 h4 h5 h6 header li main nav ol p pre section summary table tbody td tfoot th thead tr ul',
);
/** Their content is nothing that a reader sees as text. */
const UNREAD = words('script style noscript template svg iframe canvas video audio object select datalist textarea');
const FIELD_TYPES = /^(?:text|search|email|password|tel|url|number|date)?$/i;
/** More choices are countries or years. */
const MAX_CHOICES = 20;
const VOID = words('area base br col embed hr img input link meta param source track wbr');

const pair = (open: string, close: string): readonly [Mark, Mark] => [{ open }, { close }];
/** What no longer holds. */
export const STRUCK = pair('~~', '~~');
const STRUCK_NAMES =
  /(?:^|[\s_-])(?:line-through|strike(?:through)?|(?:old|original|was|market|compare(?:-at)?)-?price|price-*(?:old|original|was|compare))(?=$|[\s_-])/i;
const [HEADING, ITEM, BOLD, ITALIC, CODE] = [
  pair('## ', ''),
  pair('- ', ''),
  pair('**', '**'),
  pair('*', '*'),
  pair('`', '`'),
];
const MARKS: Readonly<Record<string, readonly [Mark, Mark]>> = {
  h1: HEADING,
  h2: HEADING,
  h3: HEADING,
  h4: HEADING,
  h5: HEADING,
  h6: HEADING,
  li: ITEM,
  strong: BOLD,
  b: BOLD,
  em: ITALIC,
  i: ITALIC,
  code: CODE,
  del: STRUCK,
  s: STRUCK,
  strike: STRUCK,
};
const LINK: Mark = { open: '[' };
export const LINE_END: Mark = {};

/** What is raised and no mere remark: 10^5 isn't 105. */
const POWER = /^\s*(?:[+−–-]|[(（]?\d|\p{L}\s*$|\p{L}{1,3}\s*[\p{N}+−–*/-]|\p{L}*\p{Script=Greek})/u;
/** Without a bracket, the rest of it would not be raised. */
const SUM = /^\s*[^\s(（+−–-].*[+−–*/-]/;
/** What is raised behind it are its cents. */
const PRICE = /[¥￥$€£]\s*[\d,]+$/;
/** What may be raised to a power, also where the page has a line break behind it. */
const BASE = /(?:^|[^\p{L}])\p{L}\s*$|[\d)）]\s*$|\S$/u;

/** Shorter texts are names, dates and the like. */
const SENTENCE = 20;
/** Whatever links stand in so long a text, it is one. */
const LONG = 100;

/** Deeper elements count as part of the last one: broken pages nest without end. */
const MAX_DEPTH = 250;

interface OpenElement {
  block: Block | null;
  close: Mark | null;
}

const LATE_SOURCE = /-(?:src|original)$/;
const isInline = (address: string): boolean => !address || /^\s*data:/i.test(address);

/** Builds the tree in one pass. Only blocks become nodes; texts, marks and pictures are what stands in them. */
class TreeBuilder {
  readonly blocks: [Block] = [newBlock('body', {}, null, null)];
  title = '';
  shareTitle = '';
  isArticle = false;
  private block = this.blocks[0];
  private readonly leftovers = new LeftoverFinder(() => this.isInArticle());
  private readonly open: OpenElement[] = [];
  /** Depths at which what is under way began; -1: nothing of that kind. */
  private unreadFrom = -1;
  private codeFrom = -1;
  private titleFrom = -1;
  private link: OpenElement | null = null;
  /** A raised text has begun, and none of its words were read yet. */
  private isRaised = false;
  private formula: Formula | null = null;
  private formulaFrom = -1;
  private struckFrom = -1;
  private isIconTitle = false;
  /** Since the last text, an element has ended, and another one has begun. */
  private hasEnded = false;
  private isApart = false;
  private lastText = '';
  /** What a list that opens holds, while it is read. */
  private choices: string[] | null = null;

  get depth(): number {
    return this.open.length;
  }

  onopentag(tag: string, attributes: Record<string, string>): void {
    const { depth } = this;
    const element: OpenElement = { block: null, close: null };
    if (!VOID.has(tag)) this.open.push(element);
    if (this.formula) {
      this.formula.onopentag(tag);
      return;
    }
    if (tag === 'use') this.addSign(signOfIcon(tag, attributes));
    this.isIconTitle = tag === 'title' && this.unreadFrom >= 0;
    if (tag === 'option') this.choices?.push('');
    if (this.unreadFrom >= 0) return;
    if (isAsked(tag, attributes)) this.noteQuestion();
    if (isFormula(tag, attributes)) {
      this.formula = new Formula(attributes);
      this.formulaFrom = depth;
      return;
    }
    if (/^(?:svg|i|span|input)$/.test(tag)) this.addSign(signOfIcon(tag, attributes));
    if (tag === 'title' && !this.title) this.titleFrom = depth;
    else if (tag === 'title' || UNREAD.has(tag)) {
      this.unreadFrom = depth;
      if (tag === 'select') this.choices = [];
    } else if (tag === 'br' || tag === 'hr') this.block.parts.push(this.codeFrom < 0 ? LINE_END : '\n');
    else if (tag === 'img') this.addPicture(attributes);
    else if (tag === 'meta') this.readMeta(attributes);
    else if (!VOID.has(tag) && tag !== 'html' && tag !== 'body' && depth < MAX_DEPTH)
      this.enter(tag, attributes, element);
  }

  private addSign(sign: Sign | null, picture = ''): void {
    if (sign || picture) this.block.parts.push({ picture, sign });
  }

  private noteQuestion(): void {
    for (let block: Block | null = this.block; block; block = block.parent) if (block.tag === 'form') block.asks = true;
  }

  private readMeta({ property, content = '' }: Record<string, string>): void {
    if (property === 'og:title') this.shareTitle ||= content.trim();
    if (property === 'og:type') this.isArticle ||= /article|news|blog/i.test(content);
  }

  private enter(tag: string, attributes: Record<string, string>, element: OpenElement): void {
    const named = this.leftovers.find(tag, attributes);
    // What code calls a comment is part of it.
    const leftover = this.codeFrom < 0 || named === 'machine' || named === 'signs' ? named : null;
    if (leftover || BLOCK_TAGS.has(tag) || tag === 'button') {
      const parent = this.block;
      this.block = element.block = newBlock(tag, attributes, parent, leftover);
      parent.parts.push(this.block);
      this.blocks.push(this.block);
    }
    this.isApart = this.hasEnded;
    if (this.codeFrom >= 0) return;
    // A raised link is a footnote's.
    this.isRaised = tag === 'sup' ? this.isBehindBase() : this.isRaised && tag !== 'a';
    if (tag === 'pre') this.codeFrom = this.depth - 1;
    else if (tag === 'a' && attributes.href) {
      // A link ends where the next one begins, whether it was closed or not.
      if (this.link?.close) this.block.parts.push(this.link.close);
      if (this.link) this.link.close = null;
      this.link = element;
      this.mark([LINK, { close: `](${attributes.href.trim()})` }], element);
    } else {
      const marks = isStruck(attributes) ? STRUCK : Object.hasOwn(MARKS, tag) ? MARKS[tag]! : null;
      if (!marks || (marks === STRUCK && this.struckFrom >= 0)) return;
      if (marks === STRUCK) this.struckFrom = this.depth - 1;
      this.mark(marks, element);
    }
  }

  private mark([open, close]: readonly [Mark, Mark], element: OpenElement): void {
    this.block.parts.push(open);
    element.close = close;
  }

  private isInArticle(): boolean {
    for (let block: Block | null = this.block; block; block = block.parent)
      if (/^(article|main|section|blockquote)$/.test(block.tag)) return true;
    return false;
  }

  private isBehindBase(): boolean {
    const last = this.block.parts.at(-1) ?? ' ';
    return typeof last !== 'string' || BASE.test(last);
  }

  private addPicture(attributes: Record<string, string>): void {
    // One that loads late has its address elsewhere, and a placeholder where others have theirs.
    const late = Object.keys(attributes).find((name) => LATE_SOURCE.test(name) && !isInline(attributes[name]!));
    const picture = attributes[late ?? 'src'] ?? '';
    this.addSign(signOfPicture(attributes), isInline(picture) ? '' : picture);
  }

  onclosetag(tag: string): void {
    const element = VOID.has(tag) ? undefined : this.open.pop();
    if (!element) return;
    const { depth } = this;
    if (this.formula) {
      this.closeInFormula(this.formula);
      return;
    }
    this.isRaised = false;
    this.isIconTitle = false;
    if (this.struckFrom === depth) this.struckFrom = -1;
    if (this.unreadFrom === depth) {
      this.unreadFrom = -1;
      this.addChoices();
    }
    if (this.codeFrom === depth) this.codeFrom = -1;
    if (this.titleFrom === depth) this.titleFrom = -1;
    if (this.link === element) this.link = null;
    this.hasEnded = true;
    if (element.close) this.block.parts.push(element.close);
    if (element.block) this.block = element.block.parent!;
  }

  private closeInFormula(formula: Formula): void {
    if (this.formulaFrom < this.depth) formula.onclosetag();
    else {
      this.formula = null;
      this.ontext(formula.text());
    }
  }

  private addChoices(): void {
    const choices = (this.choices ?? []).map((choice) => choice.trim()).filter(Boolean);
    this.choices = null;
    if (choices.length > 1 && choices.length <= MAX_CHOICES) this.addText(` ${choices.join(' / ')} `);
  }

  ontext(text: string): void {
    if (this.choices?.length) this.choices.push(this.choices.pop() + text);
    if (this.formula) this.formula.ontext(text);
    else this.addText(text);
  }

  private addText(text: string): void {
    if (this.titleFrom >= 0) this.title += text;
    if (this.isIconTitle) this.addSign({ text: text.trim(), isWord: false });
    if (this.titleFrom >= 0 || this.unreadFrom >= 0) return;
    const words = this.codeFrom >= 0 ? text : text.replace(/\s{2,}|[^\S ]/g, ' ');
    const isPower = this.isRaised && POWER.test(words);
    const power = `^${SUM.test(words) ? `(${words.trim()})` : words.trimStart()}`;
    const said = isPower ? (PRICE.test(this.lastText) ? `.${words.trim()}` : power) : words;
    this.isRaised = false;
    if (this.isApart && this.codeFrom < 0 && areNumbers(this.lastText, said)) this.block.parts.push(' ');
    this.isApart = false;
    this.hasEnded = false;
    this.lastText = said;
    this.block.parts.push(said);
    if (said !== ' ') this.block[this.link ? 'linked' : 'plain'] += said.length;
  }
}

/** Pages put them side by side by style alone: 12 and 16 are no 1216. Single digits are those of one number. */
const areNumbers = (before: string, text: string): boolean =>
  /\d$/.test(before) && /^\d/.test(text) && !(before.length === 1 && /^\d$/.test(text));

const isFormula = (tag: string, { type = '' }: Record<string, string>): boolean =>
  tag === 'math' || (tag === 'script' && /^math\/tex/i.test(type));

const isAsked = (tag: string, { type = '' }: Record<string, string>): boolean =>
  tag === 'textarea' || tag === 'select' || (tag === 'input' && FIELD_TYPES.test(type));

const isStruck = ({ style = '', class: classes = '' }: Record<string, string>): boolean =>
  /line-through/i.test(style) || STRUCK_NAMES.test(classes);

function newBlock(
  tag: string,
  attributes: Record<string, string>,
  parent: Block | null,
  leftover: Leftover | null,
): Block {
  const { id = '', class: classes = '', role } = attributes;
  const covers = coversOf(attributes);
  return {
    tag: role === 'main' ? 'main' : tag,
    id,
    classes,
    parent,
    leftover,
    parts: [],
    covers,
    asks: false,
    plain: 0,
    linked: 0,
    worth: 0,
  };
}

const ONE_PLACE: Block['covers'] = { columns: 1, rows: 1 };

function coversOf({ colspan, rowspan }: Record<string, string>): Block['covers'] {
  if (!colspan && !rowspan) return ONE_PLACE;
  const count = (text = ''): number => Math.max(1, Number.parseInt(text, 10) || 1);
  // 0 is all that are left.
  return { columns: count(colspan), rows: rowspan === '0' ? Number.POSITIVE_INFINITY : count(rowspan) };
}

/** Beyond some depth elements hold nothing: the parser's own list of open ones would cost time by the square. */
class ShallowParser extends Parser {
  private isTooDeep = false;

  constructor(private readonly builder: TreeBuilder) {
    super(builder);
  }

  override onopentagname(start: number, end: number): void {
    this.isTooDeep = this.builder.depth > 2 * MAX_DEPTH;
    super.onopentagname(start, end);
  }

  override onclosetag(start: number, end: number): void {
    this.isTooDeep = false;
    super.onclosetag(start, end);
  }

  protected override isVoidElement(name: string): boolean {
    return (this.isTooDeep && name !== '') || super.isVoidElement(name);
  }
}

/** Of what stands in the block itself. */
function worthOf({ plain, linked }: Block): number {
  if (plain <= linked && plain <= LONG) return -2 * linked;
  return plain >= SENTENCE ? plain + linked : 0;
}

export function parsePage(html: string): PageTree {
  const builder = new TreeBuilder();
  new ShallowParser(builder).end(html);
  const { blocks, title, shareTitle, isArticle } = builder;
  for (const block of blocks) block.worth = worthOf(block);
  for (const { parent, plain, linked, worth } of blocks.toReversed()) {
    if (!parent) continue;
    parent.plain += plain;
    parent.linked += linked;
    parent.worth += worth;
  }
  return { blocks, title: title.replace(/\s+/g, ' ').trim(), shareTitle, isArticle };
}
