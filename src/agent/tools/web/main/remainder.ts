import { type Block, isBlock } from './page-tree';

type Amounts = Pick<Block, 'plain' | 'linked' | 'worth'>;

/** What is left of a page while parts of it are left out. */
export class Remainder {
  readonly without = new Set<Block>();
  /** Of blocks that lost something; all others hold what they held. */
  private readonly changed = new Map<Block, Amounts>();

  amountsOf(block: Block): Amounts {
    return this.changed.get(block) ?? block;
  }

  /** The blocks in a block that are left and hold text. */
  innerOf(block: Block): Block[] {
    const inner: Block[] = [];
    for (const part of block.parts)
      if (isBlock(part) && part.plain + part.linked > 0 && !this.without.has(part)) inner.push(part);
    return inner;
  }

  leaveOut(block: Block): void {
    if (this.without.has(block)) return;
    this.without.add(block);
    this.change(block, -1);
  }

  takeBack(block: Block): void {
    if (this.without.delete(block)) this.change(block, 1);
  }

  private change(block: Block, sign: 1 | -1): void {
    const { plain, linked, worth } = this.amountsOf(block);
    for (let outer = block.parent; outer; outer = outer.parent) {
      let amounts = this.changed.get(outer);
      if (!amounts) {
        amounts = { plain: outer.plain, linked: outer.linked, worth: outer.worth };
        this.changed.set(outer, amounts);
      }
      amounts.plain += sign * plain;
      amounts.linked += sign * linked;
      amounts.worth += sign * worth;
      if (this.without.has(outer)) return;
    }
  }
}
