import { type Block, isBlock, type PageTree } from './page-tree';

/** What of a page is read, and in which of its blocks. */
export interface Article {
  block: Block;
  /** Blocks that aren't read. */
  without: ReadonlySet<Block>;
  /** Blocks whose own words are a row of links; only the blocks in them are read. */
  bare: ReadonlySet<Block>;
}

/** Parts that only a name tells from the article are no larger. */
const SMALL = 1000;
/** What holds so many characters is no mere adornment of an article. */
const MUCH = 200;
/** Share of a page's text that makes a block its heart. */
const MOST = 0.8;

const none: ReadonlySet<Block> = new Set();

/** Finds the article of a page: what a person would read of it. null: an article of WeChat that came without its text. */
export function findArticle({ blocks }: PageTree): Article | null {
  const [page] = blocks;
  const body = blocks.find(({ id }) => id === 'js_content');
  if (body) return { block: body, without: none, bare: none };
  if (blocks.some(({ id }) => id === 'activity-name')) return null;

  const without = findLeftovers(blocks);
  const ownText = textWithout(blocks, without);
  const start = namedArticle(blocks, without, ownText);
  const choice = new Choice(ownText, new Set(without), start !== page);
  const heart = choice.goInward(start);
  const { plain, linked } = ownText.get(heart)!;
  const all = ownText.get(page)!;
  // A few words beside hundreds of links are the foot of a page, not its article.
  const isArticle = plain + linked >= Math.max(MUCH, (all.plain + all.linked) / 20);
  if (!isArticle) return { block: page, without, bare: none };
  for (const block of without)
    if (isInside(block, heart) && block.plain >= MUCH && block.plain > block.linked && !isNeverRead(block))
      choice.without.delete(block);
  return { block: start, without: choice.without, bare: choice.bare };
}

const isNeverRead = ({ leftover }: Block): boolean =>
  leftover === 'comments' || leftover === 'machine' || leftover === 'signs';

function isInside(block: Block, outer: Block): boolean {
  for (let at: Block | null = block; at; at = at.parent) if (at === outer) return true;
  return false;
}

/** Menus, adverts and the like. What holds half of the page's text is none, whatever it is called. */
function findLeftovers(blocks: readonly Block[]): Set<Block> {
  const half = blocks[0]!.plain / 2;
  const outermost = blocks.filter(({ leftover, parent }) => leftover === 'comments' && parent?.leftover !== 'comments');
  // The answers of a thread are called comments, too. They are the page, unless an article stands beside them.
  const isThread =
    outermost.reduce((sum, { plain }) => sum + plain, 0) >= half &&
    !blocks.some(({ tag, plain, leftover }) => tag === 'article' && plain >= MUCH && !leftover);
  return new Set(
    blocks.filter((block) => {
      const { leftover, plain } = block;
      if (!leftover) return false;
      if (leftover === 'machine') return true;
      if (leftover === 'signs') return !holdsWords(block);
      if (leftover === 'comments') return !isThread;
      return (plain < half || plain === 0) && (leftover !== 'name' || plain < SMALL);
    }),
  );
}

const holdsWords = (block: Block): boolean =>
  block.parts.some((part) => (typeof part === 'string' ? /\p{L}/u.test(part) : isBlock(part) && holdsWords(part)));

type Amounts = ReadonlyMap<Block, { plain: number; linked: number }>;

/** How much each block holds when the leftovers are gone. */
function textWithout(blocks: readonly Block[], without: ReadonlySet<Block>): Amounts {
  const amounts = new Map(blocks.map((block) => [block, { plain: block.plain, linked: block.linked }]));
  const gone = new Set<Block>();
  for (const block of blocks) {
    const isCounted = block.parent !== null && gone.has(block.parent);
    if (!isCounted && !without.has(block)) continue;
    gone.add(block);
    if (isCounted) continue;
    for (let outer = block.parent; outer; outer = outer.parent) {
      const amount = amounts.get(outer)!;
      amount.plain -= block.plain;
      amount.linked -= block.linked;
    }
  }
  return amounts;
}

/** What the page itself calls its article, else the page. */
function namedArticle([page, ...blocks]: Block[], without: ReadonlySet<Block>, amounts: Amounts): Block {
  const isLeft = (block: Block): boolean => {
    for (let at: Block | null = block; at; at = at.parent) if (without.has(at)) return false;
    return true;
  };
  const size = (block: Block): number => amounts.get(block)!.plain;
  const largest = (tag: string): Block[] =>
    blocks.filter((block) => block.tag === tag && size(block) > 0 && isLeft(block)).sort((a, b) => size(b) - size(a));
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
  return largest('main')[0] ?? page!;
}

const kindOf = ({ tag, classes, id }: Block): string => `${tag} ${classes.trim() || id.replace(/\d+/g, '')}`;

/** Members of one list. Cells of a table that only lays out the page are none. */
const isOneKind = (a: Block, b: Block): boolean =>
  a.parent === b.parent && kindOf(a) === kindOf(b) && (!/^t[rdh]$/.test(a.tag) || a.classes !== '');

const TEXT_TAGS = new Set(['p', 'pre', 'h1', 'h2', 'h3', 'h4', 'h5', 'h6', 'blockquote', 'figure', 'dl']);

class Choice {
  readonly bare = new Set<Block>();

  constructor(
    private readonly amounts: Amounts,
    readonly without: Set<Block>,
    /** The page says that this is its article. */
    private readonly isNamed: boolean,
  ) {}

  /** The innermost block that holds nearly all text. What stands beside it on the way is left out. */
  goInward(block: Block): Block {
    const inner = block.parts.filter(isBlock).filter((part) => !this.without.has(part));
    const { plain, linked } = this.amounts.get(block)!;
    const heart = inner.find((part) => plain > 0 && this.amounts.get(part)!.plain >= plain * MOST);
    if (!heart || TEXT_TAGS.has(heart.tag)) return block;
    if (inner.some((part) => part !== heart && isOneKind(part, heart) && part.plain + part.linked > 0)) return block;
    const sum = (kind: 'plain' | 'linked'): number =>
      inner.reduce((all, part) => all + this.amounts.get(part)![kind], 0);
    if (linked - sum('linked') > plain - sum('plain')) this.bare.add(block);
    let isFollowed: boolean = false;
    for (const part of inner.toReversed()) {
      // A heading belongs to what follows it.
      const stays: boolean =
        part === heart || (/^h[1-6]$/.test(part.tag) ? isFollowed || part.tag === 'h1' : this.isText(part));
      if (!stays) this.without.add(part);
      isFollowed = stays;
    }
    return this.goInward(heart);
  }

  private isText(block: Block): boolean {
    const { plain, linked } = this.amounts.get(block)!;
    if (TEXT_TAGS.has(block.tag) || /^(table|ul|ol)$/.test(block.tag)) return plain >= linked;
    return this.isNamed && plain > linked && (plain >= MUCH || holdsText(block));
  }
}

const holdsText = (block: Block): boolean =>
  block.parts.some((part) => isBlock(part) && (/^(p|pre|table|h1)$/.test(part.tag) || holdsText(part)));
