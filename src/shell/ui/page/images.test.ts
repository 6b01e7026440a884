/*
 * Checks the parts of the picture code that need neither a canvas nor a decoder: sizes and forms
 * of data URLs, message content, and batches refused before a picture is read.
 */
import { expect, test } from 'vitest';
import {
  buildAnthropicImageBlocks,
  buildOpenAIImageBlocks,
  estimateDataUrlBytes,
  formatImageSize,
  ingestImageFiles,
  isValidImageDataUrl,
} from './images';

const picture = (type = 'png', data = 'AAAA') => ({ dataUrl: `data:image/${type};base64,${data}` });
const file = (type: string, size: number) => ({ type, size }) as File;
const MIB = 1024 * 1024;

test('sizes and forms of data URLs', () => {
  // The second has 8 characters: 6 bytes less 2 for `==`. In the third the space is dropped before
  // counting, so 6 less 1.
  expect(['no comma', 'data:,AAAAAA==', 'data:,AAAA AAA='].map(estimateDataUrlBytes)).toEqual([0, 4, 5]);
  expect([1023, 1536, 1.5 * MIB].map(formatImageSize)).toEqual(['1023B', '2KB', '1.50MB']);
  const texts = [
    picture('jpg').dataUrl,
    picture('svg+xml').dataUrl,
    picture('png', '<b>').dataUrl,
    picture('png', '').dataUrl,
    null,
  ];
  expect(texts.map(isValidImageDataUrl)).toEqual([true, false, false, false, false]);
});

test('message content: the text first, then the valid ones among the first four pictures', () => {
  // The SVG is among the first four and uses up its place: three pictures come out, and the fifth
  // doesn't move up.
  const five = [picture('svg+xml'), picture('jpg', 'a+/='), picture(), picture(), picture()];
  expect(buildOpenAIImageBlocks(five, '看图').map((block) => (block as { type: string }).type)).toEqual([
    'text',
    'image_url',
    'image_url',
    'image_url',
  ]);
  // A line break within the data passes the validity check, but the pattern that takes the URL
  // apart doesn't reach across it, so no block comes out.
  expect(buildAnthropicImageBlocks([five[1]!, picture('png', 'AA\nAA')], '看图')).toEqual([
    { type: 'text', text: '看图' },
    { type: 'image', source: { type: 'base64', media_type: 'image/jpeg', data: 'a+/=' } },
  ]);
});

test.each([
  ['nothing but text files', [file('text/plain', 1)], 0, 'no_images', []],
  ['only too large ones', [file('image/png', 12 * MIB)], 4, 'all_oversized', ['1 张图片超过 10MB，已拒绝']],
  [
    'no room left',
    [file('image/png', 12 * MIB), file('image/png', MIB)],
    4,
    'queue_full',
    ['1 张图片超过 10MB，已拒绝', '每条消息最多附带 4 张图片'],
  ],
])('a batch of files is refused: %s', async (_case, files, currentCount, reason, notices) => {
  const told: string[] = [];
  // Plain objects with a type and a size will do as files, since nothing here gets as far as
  // decoding.
  const result = await ingestImageFiles(files, { currentCount, toast: (message) => told.push(message) });
  expect([result.reason, told]).toEqual([reason, notices]);
});
