import { expect, test } from 'vitest';
import { jsonIn } from './json-reply';

test.each([
  ['in a fence, behind a few words', '好的：\n```json\n[{"a":1},]\n```\n就这些 [完]', [{ a: 1 }]],
  ['with a fence in one of its texts', JSON.stringify([{ a: '```npm test```' }]), [{ a: '```npm test```' }]],
  ['with both', `\`\`\`json\n${JSON.stringify([{ a: '```npm test```' }])}\n\`\`\``, [{ a: '```npm test```' }]],
  ['none at all', '想不出来', null],
])('a list %s', (_name, reply, found) => {
  expect(jsonIn(reply, '[]')).toEqual(found);
});
