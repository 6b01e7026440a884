import { blockText } from './block-text';
import { type Block, isBlock } from './page-tree';
import type { Remainder } from './remainder';

/** Elements that hold parts of a page, rather than its sentences. */
const BOX_TAGS = /^(div|section|aside|header|footer|center|figure)$/;
const LINKS_TAGS = /^(ul|ol|dl|table|div|section|aside|article|p)$/;

const ADVERT = /^\W*(ad|advert|advertisement|sponsored|iklan|anzeige|werbung|publicidad|publicité|广告|推广)\W*$/iu;

/** What stands above links to other articles, or before one. */
const LABELS =
  'related|recommended|more (from|in|on|news|stories)|most (popular|read|viewed)|(you )?(may|might) also like|you may like|' +
  'don.?t miss|trending|(popular|latest|top) (news|stories|posts|articles)|' +
  '(相关|推荐|延伸|热门|更多|最新|精彩)(阅读|新闻|文章|资讯|报道|推荐|内容|链接|视频|专题)|猜你喜欢|为[你您]推荐|大家都在看|' +
  '往期(回顾|推荐|精彩)';
const LABEL = new RegExp(`^\\W*(${LABELS}).{0,20}$`, 'iu');
const POINTER = new RegExp(`^\\W*(${LABELS})\\s*[:：|]`, 'iu');

/**
 * What stands in an article without belonging to it: links to others, lone words above adverts, rows of pictures.
 * What holds the heart is none of that. Only in news is a box of nothing but links no part of the text: in a manual it
 * names the chapters.
 */
export function findAdornments(article: Block, heart: Block, rest: Remainder, isNews: boolean): Block[] {
  const found: Block[] = [];
  const way = new Set<Block>();
  for (let at: Block | null = heart; at; at = at.parent) way.add(at);
  const half = rest.amountsOf(article).plain / 2;

  const isAdornment = (block: Block, isMember: (block: Block) => boolean): boolean => {
    const { plain, linked } = rest.amountsOf(block);
    if (block.leftover === 'gallery' && plain < half) return true;
    if (block.tag === 'p') return linked > plain && POINTER.test(blockText(block));
    if (!BOX_TAGS.test(block.tag)) return false;
    if (linked === 0) return plain < 20 && ADVERT.test(blockText(block));
    if (linked * 4 > plain && isLabel(rest.innerOf(block)[0])) return true;
    return isNews && linked > plain && !isMember(block) && !leadsToFiles(block);
  };

  const look = (block: Block): void => {
    const inner = rest.innerOf(block);
    const isMember = memberTest(inner);
    let isElsewhere = false;
    inner.forEach((part, i) => {
      const { plain, linked } = rest.amountsOf(part);
      const isLinks = linked > plain && LINKS_TAGS.test(part.tag) && !way.has(part);
      isElsewhere = isLinks && (isElsewhere || isLabel(inner[i - 1]));
      if (isElsewhere) found.push(inner[i - 1]!, part);
      else if (!way.has(part) && isAdornment(part, isMember)) found.push(part);
      else look(part);
    });
  };
  look(article);
  return found;
}

/** Tells which of some blocks have one of the same kind beside them. */
function memberTest(blocks: readonly Block[]): (block: Block) => boolean {
  const kindOf = ({ tag, classes }: Block): string => `${tag} ${classes}`;
  let counts: Map<string, number> | undefined;
  return (block) => {
    if (!counts) {
      counts = new Map();
      for (const other of blocks) counts.set(kindOf(other), (counts.get(kindOf(other)) ?? 0) + 1);
    }
    return counts.get(kindOf(block))! > 1;
  };
}

const isLabel = (block: Block | undefined): boolean =>
  block !== undefined && block.plain + block.linked <= 40 && LABEL.test(blockText(block).trim());

/** Links to files belong to the article that they are attached to. */
export const leadsToFiles = (block: Block): boolean =>
  block.linked > 0 &&
  block.parts.some((part) =>
    typeof part === 'string'
      ? false
      : isBlock(part)
        ? leadsToFiles(part)
        : 'close' in part && /\.(pdf|docx?|xlsx?|pptx?|wps|csv|zip|rar|7z)\)$/i.test(part.close ?? ''),
  );
