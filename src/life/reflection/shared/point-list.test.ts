/*
 * Feeds the parser replies in the forms a model may give, from bare JSON to plain sentences, and
 * expects the same points from the same content.
 */
import { expect, test } from 'vitest';
import { parseReflectionList } from './point-list';

const good = { type: 'good', text: '早睡了' };
const bad = { type: 'bad', text: '又熬夜' };

// Unknown types, a missing text and null are dropped without an error; 31 characters become 30
// with no ellipsis.
test.each([
  ['a list', JSON.stringify([good, bad]), [good, bad]],
  ['a single one', JSON.stringify(good), [good]],
  ['in a code fence', `好的\n\`\`\`json\n${JSON.stringify([good])}\n\`\`\``, [good]],
  ['of other types', JSON.stringify([{ type: 'fine', text: '一般' }, { type: 'good' }, null]), []],
  [
    'by other names',
    JSON.stringify([
      { ...good, type: 'Good' },
      { ...bad, type: '不足' },
    ]),
    [good, bad],
  ],
  ['in sentences', '做得好：早睡了\n- 不足: 又熬夜', [good, bad]],
  ['in sentences with marks', '**做得好：** 早睡了\n- **不足**：又熬夜', [good, bad]],
  ['too long', JSON.stringify([{ type: 'good', text: '长'.repeat(31) }]), [{ type: 'good', text: '长'.repeat(30) }]],
  ['nothing', '', []],
])('points of a day: %s', (_, answer, points) => {
  expect(parseReflectionList(answer)).toEqual(points);
});
