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
  const rows = [...grouped(buttons, ({ parent }) => parent).values()];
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

/** What opens at a press on the line above it, as each of its kind does. */
function hiddenAnswers(blocks: readonly Block[]): Block[] {
  const hidden = blocks.filter((block) => block.leftover === 'hidden' && block.plain > block.linked);
  return [...grouped(hidden, kindOf).values()].flatMap((answers) => {
    const questions = answers.map(blockAbove);
    const areAlike = questions.every((question) => question && kindOf(question) === kindOf(questions[0]!));
    return answers.length > 1 && areAlike && new Set(questions).size === answers.length ? answers : [];
  });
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
