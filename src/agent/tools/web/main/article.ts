import { findAdornments, leadsToFiles } from './adornments';
import { blockText, holdsWords, isFoot, kindOf, saysSomething } from './block-text';
import { findReadControls } from './controls';
import { type Block, isBlock, type PageTree } from './page-tree';
import { Remainder } from './remainder';

/** What of a page is read, and in which of its blocks. */
export interface Article {
  block: Block;
  /** Blocks that aren't read. */
  without: ReadonlySet<Block>;
  /** Blocks whose own words are a row of links; only the blocks in them are read. */
  bare: ReadonlySet<Block>;
}

/** Parts that only a name tells from the article are no larger, or hold a link in every few words. */
const SMALL = 1000;
/** What holds so many characters is no mere adornment of an article. */
const MUCH = 200;
/** A line of text: shorter ones are no article, and no paragraph that counts whatever links are in it. */
const LINE = 100;
/** A part that holds so much of an article's sentences is the article. */
const MOST = 0.85;

const none: ReadonlySet<Block> = new Set();

/**
 * Finds the article of a page: what a person would read of it, also of its head, where the headline, the date and a
 * summary stand. null: an article of WeChat that came without its text.
 */
export function findArticle(tree: PageTree, isTextAlone = false): Article | null {
  const { blocks } = tree;
  const [page] = blocks;
  const body = blocks.find(({ id }) => id === 'js_content');
  if (body) return { block: body, without: none, bare: none };
  if (blocks.some(({ id }) => id === 'activity-name')) return null;

  const rest = new Remainder();
  const leftovers = findLeftovers(tree, isTextAlone);
  for (const block of leftovers) rest.leaveOut(block);
  const all = { ...rest.amountsOf(page) };
  const found = findStart(blocks, rest);
  const start = isTextAlone ? found : withHeadline(found, blocks, rest);
  const way = new Way(rest, isTextAlone, isTextAlone || tree.isArticle);
  const heart = way.goInward(start);
  const { plain, linked } = rest.amountsOf(heart);
  // A few words beside hundreds of links are the foot of a page, unless it tells itself that they are news.
  const isLong = plain + linked >= Math.max(LINE, (all.plain + all.linked) / 20);
  const isArticle = isLong || (tree.isArticle && saysSomething(heart));
  const facts = new Set(isTextAlone || tree.isArticle ? [] : leftovers.filter(tellsFacts));
  if (!isArticle) return { block: page, without: new Set(leftovers.filter((block) => !facts.has(block))), bare: none };
  for (const block of leftovers)
    if ((belongs(block) && isInside(block, heart)) || (facts.has(block) && isInside(block, start)))
      rest.takeBack(block);
  for (const block of findAdornments(start, heart, rest, tree.isArticle)) rest.leaveOut(block);
  return { block: start, without: rest.without, bare: way.bare };
}

/** What has much text belongs to the article that it stands in, and so do paragraphs and quoted posts with odd names. */
function belongs(block: Block): boolean {
  const { leftover, tag, classes, plain, linked } = block;
  if ((leftover !== 'part' && leftover !== 'name') || plain <= linked * 3) return false;
  if (plain >= MUCH || leftover === 'part') return plain >= MUCH;
  return tag === 'p'
    ? !isFoot(block)
    : (/social/i.test(classes) || holds(block, /^blockquote$/)) && saysSomething(block);
}

/** A number that is no mere year. */
const FIGURE = /(?<!\d)(?!(?:19|20)\d\d(?!\d))\d/;

/** A figure, or a name with what it is: 地址：北山街. */
const FACT = new RegExp(`${FIGURE.source}|^\\s*\\p{L}{2,6}\\s*[：:]\\s*\\p{L}`, 'u');

/**
 * Numbers beside hardly any link are what people look for, whatever holds them is called: the menu of a restaurant, or time
 * and place beside an event.
 */
function tellsFacts(block: Block): boolean {
  const { leftover, tag, plain, linked } = block;
  const isSmallPart = leftover === 'name' || tag === 'aside' || tag === 'form';
  return isSmallPart && plain > linked * 10 && FIGURE.test(blockText(block)) && !isFoot(block);
}

function isInside(block: Block, outer: Block): boolean {
  for (let at: Block | null = block; at; at = at.parent) if (at === outer) return true;
  return false;
}

function isLeft(block: Block, rest: Remainder): boolean {
  for (let at: Block | null = block; at; at = at.parent) if (rest.without.has(at)) return false;
  return true;
}

/** Menus, adverts and the like. What holds half of the page's text is none, whatever it is called. */
function findLeftovers(tree: PageTree, isTextAlone: boolean): Block[] {
  const { blocks } = tree;
  const [page] = blocks;
  const half = page.plain / 2;
  const isThread = areCommentsThePage(tree);
  const read = findReadControls(blocks);
  const headed = new Set<Block>();
  for (const { tag, parent } of blocks)
    if (tag === 'h1') for (let at = parent; at && !headed.has(at); at = at.parent) headed.add(at);
  return blocks.filter((block) => {
    const { leftover, plain, linked } = block;
    if (!leftover || leftover === 'gallery') return false;
    if (leftover === 'frame') return isTextAlone && plain < half;
    if (leftover === 'machine') return true;
    if (leftover === 'signs') return !holdsWords(block);
    if (leftover === 'button') return !read.has(block);
    if (block.tag === 'form' && leftover === 'part' && read.has(block)) return false;
    if (leftover === 'comments') return !isThread && !headed.has(block);
    if (leftover === 'hidden' && read.has(block)) return false;
    if (leftover === 'hidden' && page.worth - block.worth >= SMALL / 2) return true;
    return (plain < half || plain === 0) && (leftover !== 'name' || plain < SMALL || plain < linked * 3);
  });
}

const THREAD_NAMES = /(?:^|[\s_-])(?:threads?|topics?|forums?|bbs|discussions?|commentarea|comment-tree)(?=$|[\s_-])/i;

/** The answers of a thread are called comments, too. They are the page, unless an article stands beside them. */
function areCommentsThePage({ blocks, isArticle }: PageTree): boolean {
  const [page] = blocks;
  const rest = new Remainder();
  for (const block of blocks) if (block.leftover === 'comments') rest.leaveOut(block);
  if (rest.amountsOf(page).plain > page.plain / 2) return false;
  for (const block of blocks) if (block.leftover) rest.leaveOut(block);
  if (rest.amountsOf(findHeart(page, rest)).worth < MUCH) return true;
  return !isArticle && blocks.some(({ leftover, id, classes }) => !leftover && THREAD_NAMES.test(`${classes} ${id}`));
}

/** What the page itself calls its article, unless far more text stands elsewhere; else the page. */
function findStart(blocks: readonly [Block, ...Block[]], rest: Remainder): Block {
  const [page] = blocks;
  const named = namedArticle(blocks, rest);
  const worth = (block: Block): number => rest.amountsOf(findHeart(block, rest)).worth;
  return named !== page && worth(named) * 2 < worth(page) ? page : named;
}

/** Some pages put headline and date above what they call their article: what holds all of it, and little else. */
function withHeadline(article: Block, blocks: readonly Block[], rest: Remainder): Block {
  if (article.tag !== 'article' || holds(article, /^h1$/)) return article;
  const before = blocks.slice(0, blocks.indexOf(article));
  const headline = before.findLast((block) => block.tag === 'h1' && isLeft(block, rest) && block.plain > 0);
  let start = article;
  while (headline && !isInside(headline, start)) start = start.parent!;
  const size = (block: Block): number => rest.amountsOf(block).plain;
  return size(start) - size(article) < MUCH ? start : article;
}

/** The element `article` or `main`; of several articles of like size, what encloses them. */
function namedArticle(blocks: readonly [Block, ...Block[]], rest: Remainder): Block {
  const size = (block: Block): number => rest.amountsOf(block).plain;
  const largest = (tag: string): Block[] =>
    blocks
      .filter((block) => block.tag === tag && size(block) > 0 && isLeft(block, rest))
      .sort((a, b) => size(b) - size(a));
  const [first, ...others] = largest('article');
  if (first) {
    const like = others.filter(
      (other) => !isInside(other, first) && (size(other) >= size(first) / 2 || isOneKind(other, first)),
    );
    return like.reduce((outer, block) => {
      let common = outer;
      while (!isInside(block, common)) common = common.parent!;
      return common;
    }, first);
  }
  return largest('main')[0] ?? blocks[0];
}

/** Members of one list. Cells of a table that only lays out the page are none. */
const isOneKind = (a: Block, b: Block): boolean =>
  a.parent === b.parent && kindOf(a) === kindOf(b) && (!/^t[rdh]$/.test(a.tag) || a.classes !== '');

const TEXT_TAGS = new Set(['p', 'pre', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'figure', 'dl']);

/** The innermost block in which sentences outweigh links the most, or a part that holds nearly all of it. */
function findHeart(start: Block, rest: Remainder): Block {
  const worth = (block: Block): number => rest.amountsOf(block).worth;
  let heart = start;
  let most = worth(start);
  const look = (block: Block): void => {
    const amounts = rest.amountsOf(block);
    // Nothing in it is worth more than all its characters.
    if (amounts.plain + amounts.linked < most) return;
    if (amounts.worth >= most) [heart, most] = [block, amounts.worth];
    rest.innerOf(block).forEach(look);
  };
  look(start);
  for (let next: Block | undefined = heart; next; ) {
    heart = next;
    next = rest.innerOf(heart).find((part) => worth(part) > 0 && worth(part) >= worth(heart) * MOST);
  }
  return heart;
}

/** The way from what the page calls its article to the heart of it. */
class Way {
  readonly bare = new Set<Block>();
  /** Characters in the heart: what holds more belongs to the article, too. */
  private most = 0;
  /** Manuals link half of their words to one another. */
  private isManual = false;

  constructor(
    private readonly rest: Remainder,
    private readonly isTextAlone: boolean,
    /** Numbers beside news are those of its readers and of other news. */
    private readonly isNews: boolean,
  ) {}

  /** Leaves out what stands beside the way, and gives its end: a list is read whole. */
  goInward(start: Block): Block {
    const heart = findHeart(start, this.rest);
    this.most = this.rest.amountsOf(heart).plain;
    this.isManual = holds(start, /^pre$/);
    let block = start;
    while (block !== heart) {
      const inner = this.rest.innerOf(block);
      const next = inner.find((part) => isInside(heart, part))!;
      // Answers may be of a word, but are numbered.
      const isLike = (part: Block): boolean =>
        part !== next &&
        isOneKind(part, next) &&
        (part.plain >= next.plain / 2 || /\d/.test(part.id) || saysSomething(part));
      // A list below a heading is no more than a part of the text.
      const isList = next === heart && /^(ul|ol)$/.test(next.tag) && inner.some(({ tag }) => /^h[1-6]$/.test(tag));
      if (TEXT_TAGS.has(next.tag) || isList || inner.some(isLike)) return block;
      this.leaveOut(block, next);
      block = next;
    }
    return heart;
  }

  /** Leaves out what stands beside the next block of the way. */
  private leaveOut(block: Block, next: Block | null): void {
    const inner = block.parts.filter(isBlock).filter((part) => !this.rest.without.has(part));
    const { plain, linked } = this.rest.amountsOf(block);
    const sum = (kind: 'plain' | 'linked'): number =>
      inner.reduce((all, part) => all + this.rest.amountsOf(part)[kind], 0);
    if (linked - sum('linked') > plain - sum('plain')) this.bare.add(block);
    let isFollowed = false;
    for (const part of inner.toReversed()) {
      // A heading belongs to what follows it.
      const stays: boolean =
        part === next || (/^h[1-6]$/.test(part.tag) ? isFollowed || part.tag === 'h1' : this.isText(part));
      if (!stays && !this.isTextAlone && holds(part, /^h1$/)) this.leaveOut(part, null);
      else if (!stays) this.rest.leaveOut(part);
      isFollowed = stays;
    }
  }

  private isText(block: Block): boolean {
    const { plain, linked } = this.rest.amountsOf(block);
    if (leadsToFiles(block)) return true;
    if (/^(table|ul|ol)$/.test(block.tag)) return plain >= linked;
    if (TEXT_TAGS.has(block.tag)) return plain >= linked || plain >= LINE;
    if (plain > linked && plain > this.most) return true;
    if (plain <= linked * (this.isManual ? 1 : 3) || holds(block, /^h1$/)) return false;
    if (holds(block, /^(h[2-6]|pre|table)$/)) return !isFoot(block);
    if (this.isManual && !isFoot(block)) return true;
    if (!this.isNews && FACT.test(blockText(block))) return !isFoot(block);
    return saysSomething(block) || (!this.isTextAlone && plain <= LINE && DATE.test(blockText(block)));
  }
}

const holds = (block: Block, tags: RegExp): boolean =>
  block.parts.some((part) => isBlock(part) && (tags.test(part.tag) || holds(part, tags)));

const MONTH = '(?:jan|feb|mar|apr|may|jun|jul|aug|sep|oct|nov|dec)[a-z]*\\.?';
const YEAR = '(?:19|20)\\d\\d';
const DATE = new RegExp(`\\b(?:${YEAR}\\s*[-./年]\\s*\\d|(?:${MONTH} \\d\\d?|\\d\\d? ${MONTH}),? ${YEAR})`, 'i');
