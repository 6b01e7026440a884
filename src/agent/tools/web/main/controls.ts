import { blockText, holdsWords, kindOf, saysSomething } from './block-text';
import { type Block, isBlock } from './page-tree';

function grouped<Key>(blocks: readonly Block[], keyOf: (block: Block) => Key): Map<Key, Block[]> {
  const groups = new Map<Key, Block[]>();
  for (const block of blocks) {
    const group = groups.get(keyOf(block));
    if (group) group.push(block);
    else groups.set(keyOf(block), [block]);
  }
  return groups;
}

/** Buttons, forms and hidden parts that belong to what a page says: choices, questions with their answers, and posts. */
export function findReadControls(blocks: readonly Block[]): ReadonlySet<Block> {
  const buttons = blocks.filter((block) => block.tag === 'button' && holdsWords(block));
  const rows = [...grouped(buttons, rowOf).values()];
  // The sizes of a shirt stand side by side, questions each above its answer.
  const choices = rows.flatMap((row) => (row.length > 1 ? row : []));
  const single = rows.flatMap((row) => (row.length > 1 ? [] : row));
  const lists = grouped(single, kindOf).values();
  const questions = [...lists].flatMap((list) =>
    new Set(list.map(blockText)).size > 1 ? list.filter(isAboveAnswer) : [],
  );
  const forms = grouped(
    blocks.filter(({ tag }) => tag === 'form'),
    kindOf,
  ).values();
  return new Set([...choices, ...questions, ...hiddenAnswers(blocks), ...[...forms].flatMap(postsIn)]);
}

/** What holds a button and those beside it, which may each stand in a box of their own. */
function rowOf(button: Block): Block | null {
  const size = (block: Block): number => block.plain + block.linked;
  let row = button.parent;
  while (row?.parent && size(row) === size(button)) row = row.parent;
  return row;
}

/** What opens at a press on the line above it, as each of its kind does, or in the place of one like it. */
function hiddenAnswers(blocks: readonly Block[]): Block[] {
  const hidden = blocks.filter((block) => block.leftover === 'hidden' && block.plain > block.linked);
  const answers = [...grouped(hidden, kindOf).values()].filter((list) => {
    const questions = list.map(blockAbove);
    const areAlike = questions.every((question) => question && kindOf(question) === kindOf(questions[0]!));
    return list.length > 1 && areAlike && new Set(questions).size === list.length;
  });
  const panels = [...grouped(hidden, ({ parent }) => parent!)].flatMap(([parent, list]) => panelsIn(parent, list));
  return [...answers.flat(), ...panels];
}

/** Those that bear the same names as a visible one beside them, which may bear one more: it is the open one. */
function panelsIn({ parts }: Block, hidden: readonly Block[]): Block[] {
  const namesOf = ({ tag, classes }: Block): string[] => (classes.match(/\S+/g) ?? []).map((name) => `${tag} ${name}`);
  const shown = new Set(parts.filter(isBlock).flatMap((block) => (block.leftover ? [] : namesOf(block))));
  return hidden.filter((block) => namesOf(block).length > 0 && namesOf(block).every((name) => shown.has(name)));
}

/** The visible block right before one. */
function blockAbove(block: Block): Block | undefined {
  const { parts } = block.parent!;
  const before = parts.slice(0, parts.indexOf(block)).findLast((part) => typeof part !== 'string' || part.trim());
  return before && isBlock(before) && !before.leftover && holdsWords(before) ? before : undefined;
}

function isAboveAnswer(button: Block): boolean {
  const { parts } = button.parent!;
  const next = parts.slice(parts.indexOf(button) + 1).find((part) => typeof part !== 'string' || part.trim());
  return next !== undefined && isBlock(next) && saysSomething(next);
}

/** Some forums put each post in a form of its own, also with a field for the answer. */
function postsIn(forms: readonly Block[]): readonly Block[] {
  const isThread = forms.length > 1 && forms.some(saysSomething);
  return forms.filter((form) => (isThread ? form.plain > form.linked : !form.asks && saysSomething(form)));
}
