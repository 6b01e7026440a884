/*
 * Runs the edit tool on real files and compares what is on disk afterwards. One table lists edits
 * that must succeed, many of them with a search text that differs from the file in quotes, blanks,
 * escapes or line breaks; the other lists requests that must be refused with the file untouched.
 * Separate tests cover bytes that are not UTF-8, the shape of the result, and backups. Most tests
 * go through `edit`, which writes a single file, calls the tool and reads the file back.
 */
import { readFileSync } from 'node:fs';
import { expect, test } from 'vitest';
import { workspace } from '../../../../../testing/tool-run';
import { listBackups } from '../../main/file-backups';
import { FileEditTool } from './file-edit-tool';

const tool = new FileEditTool();

/**
 * Gives the tool's result together with the file as raw bytes, since decoding it here would hide
 * changed stray bytes. `more` comes last and can add arguments such as `replace_all`.
 */
async function edit(before: string | Uint8Array, old_string: string, new_string: string, more: object = {}) {
  const { call, path } = workspace({ 'a.txt': before });
  const result = await call(tool, { file_path: 'a.txt', old_string, new_string, ...more });
  return { ...result, after: readFileSync(path('a.txt')) };
}

// Columns are the name, the file, the old text, the new text and the file expected afterwards. In
// the first row, $& and $' would be patterns to `String.replace`, so they show that the new text
// goes in literally. In the third, the file's breaks are CR LF, LF, CR LF: the part before the
// match takes the first, the replaced line takes the second, the added line finds none left for it
// and repeats the second, and the rest keeps the last.
test.each<[string, before: string, old: string, now: string, after: string]>([
  ['an exact text, dollars included', 'a b', 'b', "$& $'", "a $& $'"],
  ['CR LF and a byte-order mark', '\uFEFFone\r\ntwo\r\n', 'one\n', '1\n1\n', '\uFEFF1\r\n1\r\ntwo\r\n'],
  ['lines that end in either way', 'a\r\nb\nc\r\nd', 'b\n', 'b\n2\n', 'a\r\nb\n2\nc\r\nd'],
  ['CR LF in the search of an LF file', 'one\ntwo\n', 'one\r\ntwo\r\n', 'one\r\n2\r\n', 'one\n2\n'],
  ['a last line without its break', 'one\n two', 'two\n', '2\n', 'one\n 2'],
  ['curly quotes', 'say(“hi”) it’s', `say("hi") it's`, `say("ho") don't`, 'say(“ho”) don’t'],
  [
    'the quotes of the line that changes',
    'a(“x”);\nb("y");',
    'a("x");\nb("y");',
    'a("z");\nb("y");',
    'a(“z”);\nb("y");',
  ],
  ['straight quotes for curly ones', `'hi'`, '‘hi’', '‘ho’', `'ho'`],
  [
    'quotes within quotes, beside a line that changes',
    '{\n  "tip": "请点击“确定”",\n  "n": 1\n}',
    '  "tip": "请点击"确定"",\n  "n": 1',
    '  "tip": "请点击"确定"",\n  "n": 2',
    '{\n  "tip": "请点击“确定”",\n  "n": 2\n}',
  ],
  [
    'other words between its quotes',
    '他说：“好”。然后“走”了。',
    '他说："好"。然后"走"了。',
    '他说："行"。接着"跑"了。',
    '他说：“行”。接着“跑”了。',
  ],
  [
    'signs written as in a page',
    'f(\n  a => a && b,\n  "x");',
    'f(\n  a =&gt; a &amp;&amp; b,\n  "x");',
    'f(\n  c =&gt; c &amp;&amp; b,\n  "x");',
    'f(\n  c => c && b,\n  "x");',
  ],
  [
    'blanks at the ends of lines',
    'f(a,  \n  b,\t\n\n  c)',
    'a,\n  b,\n\n  c',
    'a,\n  d,\n\n  c',
    'f(a,  \n  d,\n\n  c)',
  ],
  ['quotes around the place', '他说：“好的”，就‘走’了。', `好的"，就'走'`, `好吧"，就'跑'`, '他说：“好吧”，就‘跑’了。'],
  ['apostrophes', "it’s the dog’s 'bone'", "it's the dog's 'bone'", "it's the cat's 'bone'", "it’s the cat’s 'bone'"],
  ['the end of a block behind one line', '  a;\n}', 'a;', 'a;\n}\n{\n  b;', '  a;\n}\n{\n  b;\n}'],
  [
    'a bracket that closes an earlier step',
    'f {\n  if {\n  a();\n}\n',
    '  a();',
    '  a();\n  }',
    'f {\n  if {\n  a();\n  }\n}\n',
  ],
  ['a line that becomes like the one below', 'a = old\nb = same\n', 'a = old', 'b = same', 'b = same\nb = same\n'],
  ['a block before another one', 'f {\n  a;\n}\n', '  a;', '  a;\n}\ng {\n  b;', 'f {\n  a;\n}\ng {\n  b;\n}\n'],
  ['a bracket in words', 'f(\n  "a",\n);\n', '"a"', '"a :)"', 'f(\n  "a :)",\n);\n'],
  ['line numbers', 'foo\nbar\n', '1: foo\n2\tbar', '1: foo\n2: baz\nend', 'foo\nbaz\nend\n'],
  [
    'a missing indentation',
    'if\n    a();\n    b();\n',
    'a();\nb(); ',
    'a();\nif (b)\n  c();',
    'if\n    a();\n    if (b)\n      c();\n',
  ],
  [
    'the wide blanks of paragraphs',
    '　　第一段。\n　　第二段。',
    '第一段。\n第二段。',
    '第一段。\n改过的第二段。',
    '　　第一段。\n　　改过的第二段。',
  ],
  ['blanks for a tab', '\ta;\n', '  a;', '  b;', '\tb;\n'],
  ['written-out line breaks', 'a\n\tb', 'a\\n\\tb', 'a\\n\\tc', 'a\n\tc'],
  ['escapes beside real line breaks', 'a\nb', 'a\\nb', 'a\nprint("\\n")', 'a\nprint("\\n")'],
  ['escapes in the search alone', 'a \\\\to', 'a \\\\\\\\to', 'a \\\\to\nb \\n', 'a \\\\to\nb \\n'],
  ['escapes that are meant', 'say("a");', 'say(\\"a\\");', 'say(\\"a\\n\\");', 'say("a\\n");'],
  ['written-out characters', 'café', 'caf\\u00e9', 'caf\\u00e9s\\u001b', 'cafés\\u001b'],
  [
    'a line that has changed meanwhile',
    'begin\n  const limit = 1200;\n  old\nend\n',
    'begin\n  const limit = 1000;\n  old\nend',
    'begin\n  const limit = 1000;\n  new\nend',
    'begin\n  const limit = 1200;\n  new\nend\n',
  ],
])('edits with %s', async (_, before, old, now, after) => {
  expect((await edit(before, old, now)).after.toString()).toBe(after);
});

// The fifth column is a part of the error, or a pattern where its end matters: the $ after "out;"
// shows that no hint with the file's lines follows. In the second row, splitting at the search
// text finds one place, but a second match begins at index 2, inside the first. The two overlap,
// so the edit is refused and the message still says 2.
test.each<[string, before: string | Uint8Array, old: string, now: string, error: string | RegExp, more?: object]>([
  ['a text found twice', 'a a', 'a', 'b', '找到 2 处匹配，但 replace_all=false。'],
  ['a text that overlaps itself', '}\n}\n}\n', '}\n}\n', '}\na\n}\n', '找到 2 处匹配'],
  ['two that differ', '  a\n    a', ' a ', 'b', '宽松匹配（line_trimmed）找到 2 处不同候选'],
  ['indentation that differs from line to line', 'a\n    b', ' a\n b', ' a\n c', '未找到要替换的文本:\n a\n b'],
  ['a replaced line with other words', 'x\nlimit = 1200;\nz', 'x\nlimit = 1000;\nz', 'x\nz', '未找到'],
  ['a number of the text', `404: 'Not Found',\ntitle = "Not Found"`, '404: "Not Found"', '404: "No page"', '未找到'],
  ['escapes that may mean either', 'say("a");', 'say(\\"a\\");', 'say(\\"a\\");\\nsay(\\"b\\");', '未找到'],
  [
    'a text that loses one of its quotes',
    `t('Can’t save')`,
    `t('Can't save')`,
    `t('Saving failed')`,
    `原文是:\nt('Can’t save')\n`,
  ],
  ['a text that loses its inner quotes', '"点击“设置”"', '"点击"设置""', '"点击保存"', '原文是:\n"点击“设置”"\n'],
  ['a line with new quotes', '// 点“设置”\na', '// 点"设置"\na', '// 点"设置"\na("b")', '原文是:\n// 点“设置”\na\n'],
  ['quotes around other words', '说“保持”，“怎么说话”', '说"保持"，"怎么说话"', '说保持，""怎么"说话"', '原文是'],
  ['a new sign among those written as in a page', 'a => b', 'a =&gt; b', 'a =&gt; b &amp;&amp; c', '原文是:\na => b\n'],
  ['a search that left a line out', 'a\n  b\n  c', 'b ', 'd\nc', '未找到'],
  ['one that left a bracket out', 'f {\n  {\n    x\n  }\n}', '    x', '    y\n  }', '原文是:\n  {\n    x\n  }\n'],
  ['a closing line left out, and indented otherwise', 'f {\n  if {\n    x\n  }\n}', '    x', '    y\n}', '原文是:'],
  ['a closing line further down left out', 'f {\n  x\n  z\n}', '  x', '  y\n}', '原文是:'],
  ['one bracket too many', 'f {\n  x\n}\n\ng\n', '  x\n}', '  y\n}\n}', '原文是:'],
  [
    'one of two closing lines left out, and the other one changed',
    'a(() => {\nb(() => {\nx();\n});\n});\n',
    'x();\n});',
    'x();\n}).finally(done);\n});',
    '原文是:',
  ],
  ['a closing line left out, and changed', 'a(() => {\n  x();\n});\n', '  x();', '  x();\n}, 500);', '原文是:'],
  ['a line above that the search left out', 'const a = 1;\nf(a);', 'f(a);', 'const a = 1;\nf(a, 2);', '原文是:'],
  ['lines that would lose their indentation', 'if\n    a\n', 'a', 'a\nb', '原文是:\nif\n    a\n'],
  ['the same with their line break', 'if\n    a\n', 'a\n', 'b\nc\n', '原文是:\nif\n    a\n'],
  ['a line that would get that of the one before', 'if\n    a\nb\n', 'a\nb\n', 'b\n', '原文是:\nif\n    a\nb\n'],
  ['other quotes, blanks and signs', 'x\n„a“,\u00A0b…', '"a", b...', 'c', '原文是:\nx\n„a“,\u00A0b…\n'],
  ['other columns of a table', '| a   | b |\n| --- | - |', '| a | b |\n|---|---|', 'c', '原文是:\n| a   | b |\n'],
  ['part of a word', 'about', 'out;', 'c', /^未找到要替换的文本:\nout;$/],
  ['entities', '<p>Don&apos;t&nbsp;go</p>', "<p>Don't go</p>", 'c', '原文是:\n<p>Don&apos;t&nbsp;go</p>\n'],
  ['lines that only the file tells apart', '  }\n}\nx', '}\n}\nx ', '}\nx ', '未找到'],
  ['lines that may have got a block of their own', '    a\n    b', '  a\n  b', '  try:\n    a\n    b', '未找到'],
  ['lines that may have lost theirs', '  try:\n    a', '    try:\n      a', '    a', '未找到'],
  ['blanks', 'a\n\nb', '  ', 'x', '未找到'],
  ['blanks in disguise', 'a\n\nb', '\\n', 'x', '未找到', { replace_all: true }],
  ['a loose match everywhere', '  a', 'a ', 'x', '未找到', { replace_all: true }],
  ['another encoding', Buffer.from('a7d56b5ca7d56b5ca7d56b5c', 'hex'), 'k', 'b', '文件可能是非 UTF-8 编码'],
  ['an archive', 'a\0b', 'a', 'bb', '二进制文件'],
  ['a new file over one with text', 'a', '', 'b', '无法创建新文件：文件已存在且非空'],
])('refuses %s and leaves the file alone', async (_, before, old, now, error, more) => {
  const result = await edit(before, old, now, more);
  expect(result.error).toMatch(error);
  // The bytes are compared, not the text, so a refusal that had merely rewritten the file in
  // another encoding would fail.
  expect(result.after).toEqual(Buffer.from(before));
});

test('stray bytes stay as they were, also in a line that changes', async () => {
  // The bytes e4 bd begin a three-byte UTF-8 character that never ends, and ff is not valid in
  // UTF-8 at all. The first lies inside the text to be replaced, the second behind it.
  const before = Buffer.concat([
    Buffer.from(`${'x'.repeat(200)}💀 a`),
    Buffer.from([0xe4, 0xbd]),
    Buffer.from(' b '),
    Buffer.from([0xff, 0x0a]),
  ]);
  const { success, after } = await edit(before, 'a\uFFFD b', 'new a\uFFFD b2');
  expect(success).toBe(true);
  // Latin-1 maps each byte to one character and back, so these replacements describe the expected
  // bytes exactly.
  expect(after.toString('latin1')).toBe(before.toString('latin1').replace(' a', ' new a').replace(' b ', ' b2 '));
});

test('a Chinese text of another encoding keeps it, with the new words in it', async () => {
  // Each \x escape becomes one byte, which allows GBK to be written out by hand.
  const gbk = (text: string): Buffer => Buffer.from(text, 'latin1');
  const before = gbk('int main; // \xb3\xf5\xca\xbc\xbb\xaf\r\n');
  // The search is ordinary Unicode while the file holds two bytes for each Chinese character. Both
  // the match and the new words have to pass through the file's own encoding, and the CR LF stays.
  const { after } = await edit(before, 'int main; // 初始化', 'int end; // 世界');
  expect(after).toEqual(gbk('int end; // \xca\xc0\xbd\xe7\r\n'));
});

test('beside few characters of an unknown encoding no new ones are written', async () => {
  // A lone e9 at this place is not valid UTF-8, and the long run of blanks makes it rare in the
  // file.
  const before = Buffer.from(`int main; // caf\xe9${' '.repeat(2500)}`, 'latin1');
  expect((await edit(before, 'int main;', 'int main; // 入口')).error).toContain('文件可能是非 UTF-8 编码');
  // The same file accepts this edit because the new text is plain ASCII. The one above brought in
  // Chinese characters that the old text lacks, and how to write those here is not known.
  const { success, after } = await edit(before, 'int main;', 'int end;');
  expect(success).toBe(true);
  expect(after.toString('latin1')).toBe(before.toString('latin1').replace('main', 'end'));
});

test('creates a file, and says what it replaced; the old file lies in the backups', async () => {
  const { data, path, appDataDir } = workspace({ 'b.txt': 'a a' });
  // An empty old text asks for a new file. That result carries no counts and no strategy, as
  // nothing was matched.
  expect(await data(tool, { file_path: 'a.txt', old_string: '', new_string: 'a' })).toEqual({
    filePath: 'a.txt',
    oldString: '',
    newString: 'a',
    replaceAll: false,
    message: '已创建新文件',
  });
  const args = { file_path: 'b.txt', old_string: 'a', new_string: 'b\nb', replace_all: true };
  // The line "a a" becomes "b", "b b" and "b". The first pair differs and counts as 2, the two
  // extra lines add 2, which makes 4 changes for 2 replacements.
  expect(await data(tool, args)).toEqual({
    filePath: 'b.txt',
    oldString: 'a',
    newString: 'b\nb',
    replaceAll: true,
    replacements: 2,
    changes: 4,
    matchStrategy: 'exact',
    message: '已替换 2 处',
  });
  // Arrays must agree in length here, so this also shows that creating a.txt, which replaced
  // nothing, left no backup.
  expect(listBackups(appDataDir)).toMatchObject([{ task: 'talk', originalPath: path('b.txt') }]);
});
