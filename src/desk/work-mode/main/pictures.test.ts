/*
 * Checks the picture store on real files in a temporary folder: saving, answering an address,
 * cleaning up and packing for an export. Names follow from content, so equal bytes share one file,
 * and the expectations compare whole directory listings to show that nothing else was written or
 * removed. The clean-up tests matter most, as a wrongly removed picture can't be brought back.
 */
import { mkdtempSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { Pictures } from './pictures';

let folder = '';
beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'pictures-'));
});
afterEach(() => rmSync(folder, { recursive: true }));

const data = Buffer.from('a picture').toString('base64');

// Three saves of the same bytes run at once, into a folder that doesn't exist yet. jpeg and jpg
// must give the same ending, or there would be two files.
test('a picture is stored once and shown by its name', async () => {
  const pictures = new Pictures(join(folder, 'new'));
  const urls = ['jpeg', 'jpg', 'jpg'].map((kind) => `data:image/${kind};base64,${data}`);
  const answers = await Promise.all(urls.map((url) => pictures.save(url)));
  const names = readdirSync(join(folder, 'new'));
  expect(names).toHaveLength(1);
  for (const answer of answers) expect(answer).toEqual({ ok: true, name: names[0] });
  const shown = pictures.answer(`wmasset://${names[0]}/`);
  expect(shown).toMatchObject({ status: 200, type: 'image/jpeg' });
  expect(Buffer.from(shown.body!).toString()).toBe('a picture');
  expect(pictures.read(names[0])).toEqual({ ok: true, dataUrl: urls[0] });
});

// A kind that isn't listed, a line break inside the data, no data and no text at all are refused
// before anything is written. The last row is one character over the limit.
test.each([
  ['data:image/svg+xml;base64,AAAA', '仅支持 png/jpg/gif/webp/bmp 图片'],
  ['data:image/png;base64,AA\nAA', '仅支持 png/jpg/gif/webp/bmp 图片'],
  ['data:image/png;base64,', '仅支持 png/jpg/gif/webp/bmp 图片'],
  [undefined, '仅支持 png/jpg/gif/webp/bmp 图片'],
  [`data:image/png;base64,${'A'.repeat(40 * 1024 * 1024 + 1)}`, '图片超过 40MB 上限'],
])('what is no picture is refused (%#)', async (url, error) => {
  expect(await new Pictures(folder).save(url)).toEqual({ ok: false, error });
  expect(readdirSync(folder)).toEqual([]);
});

// An encoded slash isn't decoded, and capital letters are no valid name either: both give 400. A
// well-formed name without a file gives 404.
test('an address leads to no other file', () => {
  writeFileSync(join(folder, 'secret.txt'), '');
  const pictures = new Pictures(join(folder, 'pictures'));
  for (const name of ['../secret.txt', '..%2Fsecret.txt', `${'A'.repeat(64)}.png`])
    expect(pictures.answer(`wmasset://${name}`).status).toBe(400);
  expect(pictures.answer(`wmasset://${'a'.repeat(64)}.png`).status).toBe(404);
});

const pictureName = (digit: string): string => `${digit.repeat(64)}.png`;
async function* sources(...lists: string[][]): AsyncGenerator<string[]> {
  yield* lists;
}

// 1 is kept by the caller, 2 to 4 by the sources, so only 5 goes. notes.txt stays because it has
// no picture name.
test('the clean-up takes only what nobody names', async () => {
  for (const name of [...'12345'].map(pictureName).concat('notes.txt')) writeFileSync(join(folder, name), '');
  const pictures = new Pictures(folder);
  const now = await new Pictures(folder).save(`data:image/png;base64,${data}`);
  // Another instance has written the file already. Saving it again writes nothing but must still
  // mark it as stored in this run, which alone protects it from the clean-up here.
  const again = await pictures.save(`data:image/png;base64,${data}`);
  expect(again).toEqual(now);

  const named = sources([pictureName('2')], [pictureName('3'), pictureName('4')]);
  expect(await pictures.clean([pictureName('1')], named)).toEqual({ ok: true, removed: 1 });
  const stored = again.ok && again.name;
  expect(readdirSync(folder).sort()).toEqual([...[...'1234'].map(pictureName), stored, 'notes.txt'].sort());
});

// The second source list breaks after an empty first one, so the removal may begin only when the
// sources have been read to the end.
test('nothing goes when it is unknown what is needed', async () => {
  writeFileSync(join(folder, pictureName('1')), '');
  async function* broken(): AsyncGenerator<string[]> {
    yield [];
    throw new Error('damaged');
  }
  const pictures = new Pictures(folder);
  expect(await pictures.clean(undefined, sources())).toMatchObject({ ok: false });
  expect(await pictures.clean([], broken())).toEqual({ ok: false, error: 'damaged' });
  expect(readdirSync(folder)).toEqual([pictureName('1')]);
});

test('an export takes the pictures for which it has room, and tells how many are left', async () => {
  const [small, large, other] = ['a', 'b', 'c'].map((sign) => `${sign.repeat(64)}.png`) as [string, string, string];
  for (const [name, size] of [
    [small, 3],
    [large, 30],
    [other, 3],
  ] as const)
    writeFileSync(join(folder, name), 'x'.repeat(size));
  // 3 bytes take 4 characters and 30 take 40. With room for 10, the first leaves 6, the large one
  // is skipped and counted, the absent one isn't counted, and the last still fits.
  const packed = await new Pictures(folder).pack([small, large, `${'d'.repeat(64)}.png`, other], 10);
  expect(packed).toEqual({ content: { [small]: 'eHh4', [other]: 'eHh4' }, left: 1 });
});
