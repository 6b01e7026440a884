/*
 * Writes bytes to a file, changes them as text and compares the bytes again, so that encoding,
 * mark and line ends are checked together. The last test covers bytes that must not be taken for
 * Chinese or for text at all.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { changeUserText, decodeUserText, readUserText } from './user-text';

const path = join(mkdtempSync(join(tmpdir(), 'lorwen-text-')), 'a.md');
/**
 * latin1 turns each \x escape into exactly one byte.
 */
const gbk = (text: string): Buffer => Buffer.from(text, 'latin1');

test.each<[string, before: Buffer, after: Buffer]>([
  ['UTF-8', Buffer.from('笺\n好\n'), Buffer.from('新笺\n好💀\n')],
  ['a mark and CR LF', Buffer.from('\uFEFF笺\r\n好\r\n'), Buffer.from('\uFEFF新笺\r\n好💀\r\n')],
  ['GBK', gbk('\xbc\xe3\n\xba\xc3\n'), gbk('\xd0\xc2\xbc\xe3\n\xba\xc3\x94\x39\xd6\x32\n')],
  ['UTF-16', Buffer.from('\uFEFF笺\r\n好\r\n', 'utf16le'), Buffer.from('\uFEFF新笺\r\n好💀\r\n', 'utf16le')],
  [
    'UTF-16 of old Macs',
    Buffer.from('\uFEFF笺\n好\n', 'utf16le').swap16(),
    Buffer.from('\uFEFF新笺\n好💀\n', 'utf16le').swap16(),
  ],
])('a text in %s stays one', (_, before, after) => {
  writeFileSync(path, before);
  expect(readUserText(path)!.replaceAll('\r', '')).toBe('笺\n好\n');
  // The callback sees LF alone, also for the CR LF cases; otherwise '好\n' would not be found in
  // them.
  changeUserText(path, (text) => `新${text.replace('好\n', '好💀\n')}`);
  expect(readFileSync(path)).toEqual(after);
  expect(readUserText(path)!.replaceAll('\r', '')).toBe('新笺\n好💀\n');
});

test.each(['联通', '🎉'])('what could not be read back in the file’s own encoding gets another: %s', (text) => {
  writeFileSync(path, gbk('\xbc\xe3\n\xba\xc3\n'));
  // The GB18030 bytes are decoded again before they are used. Where that doesn't give the same
  // text, UTF-8 is written.
  changeUserText(path, () => text);
  expect(readUserText(path)).toBe(text);
});

test('a mark at the beginning stands there once, also when the new text brings one', () => {
  const file = join(mkdtempSync(join(tmpdir(), 'lorwen-')), '账单.csv');
  writeFileSync(file, '\uFEFF日期,金额');
  changeUserText(file, () => '\uFEFF日期,总额');
  expect(readFileSync(file, 'utf8')).toBe('\uFEFF日期,总额');
});

test('no other language is taken for Chinese, and no picture for a text', () => {
  const texts = [gbk('M\xfcller, caf\xe9, Stra\xdfe'), gbk('\xa7\xda\xaa\xba\xa4\xd1'), gbk('\x82\xa0\x82\xa2')];
  // Here utf-8 is what remains when the Chinese reading is turned down; bytes that don't fit are
  // kept as strays.
  expect(texts.map((bytes) => decodeUserText(bytes)?.encoding)).toEqual(['utf-8', 'utf-8', 'utf-8']);
  writeFileSync(path, gbk('PNG\0'));
  // The zero byte stops it before `change` is called, so nothing is written.
  expect(() => changeUserText(path, () => 'a')).toThrow('不是能读懂的文本');
  expect(readFileSync(path)).toEqual(gbk('PNG\0'));
});
