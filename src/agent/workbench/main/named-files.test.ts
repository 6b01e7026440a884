/*
 * Runs findNamedFiles and readPicture against a real temporary folder, filled once when the module
 * loads and then only read by the tests. The tables pair a text or name with what should be found
 * in it, and the later tests cover a folder that can't be read, another machine and pictures.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { expect, test } from 'vitest';
import { findNamedFiles, readPicture } from './named-files';

const folder = mkdtempSync(join(tmpdir(), 'lorwen-named-'));
const FILES = [
  'config.json',
  'README.md',
  'src/a.json',
  '周报.md',
  '月度 报告(1).docx',
  'a.json',
  'out/chart.png',
  'Makefile',
  '会议.m4a',
  '照片 2.heic',
];
for (const name of FILES) {
  mkdirSync(dirname(join(folder, name)), { recursive: true });
  // The content of a file is its own name, which lets the picture test work out the expected
  // base64.
  writeFileSync(join(folder, name), name);
}
const at = (name: string): string => join(folder, name);
/**
 * The one changed file lies in a subfolder, so that a bare "chart.png" can be found through
 * `changed` alone.
 */
const changed = [at('out/chart.png')];

test.each([
  ['已修改config.json', ['config.json']],
  ['我已经修改了src/a.json和README.md两个文件', ['src/a.json', 'README.md']],
  ['见src/a.json:12，或 ./src/a.json', ['src/a.json', './src/a.json']],
  ['在“月度 报告(1).docx”里', ['月度 报告(1).docx']],
  ['我已写入周报.md。', ['周报.md']],
  ['图在chart.png里', ['chart.png']],
  [`写到${join(folder, 'a.json')}了`, [join(folder, 'a.json')]],
  ['录音是会议.m4a，照片 2.heic在旁边', ['会议.m4a', '照片 2.heic']],
  ['data.json 不是它', []],
  ['在 D:\\别处\\周报.md 和 旧/周报.md 里', []],
])('%s', async (text, names) => {
  const { texts } = await findNamedFiles({ folder, changed, links: [], codes: [], texts: [text] });
  const [pieces] = texts;
  // The pieces must add up to the text again: nothing lost, doubled or moved.
  expect(pieces!.map((piece) => piece.text).join('')).toBe(text);
  const found = pieces!.filter(({ path }) => path && FILES.some((name) => at(name) === path));
  expect(found.map((piece) => piece.text)).toEqual(names);
});

// A name in code has to exist, and a folder needs its closing slash there: "src/" is found and
// "src" isn't. A link may be a folder without one, and leads somewhere even if the file is gone.
test.each<[string, code: string | null, link: string | null]>([
  ['src/a.json:12:5', 'src/a.json', 'src/a.json'],
  ['src/a.json#L3-L9', 'src/a.json', 'src/a.json'],
  ['Makefile', 'Makefile', 'Makefile'],
  ['src/', 'src', 'src'],
  ['src', null, 'src'],
  ['npm test', null, null],
  ['gone.md', null, 'gone.md'],
])('%s leads to %s as code, and to %s as a link', async (name, ...places) => {
  const { codes, links } = await findNamedFiles({ folder, changed, links: [name], codes: [name], texts: [] });
  // Codes come before links, as in the table's columns; `join` gives the expected paths the
  // separators of the system.
  expect([...codes, ...links].map((path) => path && relative(folder, path))).toEqual(
    places.map((place) => place && join(place)),
  );
});

test('what the folder doesn’t have is no file, unless nobody can tell', async () => {
  const text = '用 Node.js 和 Next.js/React 写的';
  const linked = async (where: string) => {
    const { texts } = await findNamedFiles({ folder: where, changed, links: [], codes: [], texts: [text] });
    return texts[0]!.filter(({ path }) => path).map((piece) => piece.text);
  };
  expect(await linked(folder)).toEqual([]);
  // This folder can't be listed, so absence can't be proved and names that look like files keep
  // their paths.
  expect(await linked(at('gone'))).toEqual(['Node.js', 'Next.js']);
});

test('no other machine is asked whether it has a file', async () => {
  const name = '\\\\server\\x\\a.md';
  const found = await findNamedFiles({ folder: null, changed, links: [name], codes: [], texts: [] });
  expect(found.links).toEqual([name]);
});

test('only pictures are read to be shown', async () => {
  expect(await readPicture(at('out/chart.png'))).toBe(`data:image/png;base64,${btoa('out/chart.png')}`);
  // Neither a file of another type nor a relative path gives a picture.
  expect([await readPicture(at('a.json')), await readPicture('out/chart.png')]).toEqual([null, null]);
});
