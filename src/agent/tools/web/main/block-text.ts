import { type Block, isBlock } from './page-tree';

/** Shorter texts beside links only greet. */
const GREETING = 20;

export const blockText = (block: Block): string =>
  block.parts.map((part) => (typeof part === 'string' ? part : isBlock(part) ? blockText(part) : '')).join('');

export const holdsWords = (block: Block): boolean => /\p{L}/u.test(blockText(block));

export const kindOf = ({ tag, classes, id }: Block): string => `${tag} ${classes.trim() || id.replace(/\d+/g, '')}`;

export const isFoot = (block: Block): boolean => /©|版权所有|ICP|copyright|all rights reserved/i.test(blockText(block));

/** Whether a block holds a sentence: a greeting beside links and the foot of a page are none. */
export function saysSomething(block: Block): boolean {
  const { plain, linked } = block;
  const isOwn = plain > (plain < GREETING ? linked * 3 : linked);
  return isOwn && /[。！？…]|[.!?](?!\w)/.test(blockText(block)) && !isFoot(block);
}
