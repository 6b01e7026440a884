/*
 * Fixes how the text of a skill is split into header and body, how the header is read, and how a
 * rewrite changes single keys. The last test joins all three: what `withHeader` writes must be
 * read back by `parseSimpleYaml` with the same values.
 */
import { expect, test } from 'vitest';
import { normalizeTags, parseSimpleYaml, splitSkillText, withHeader } from './skill-text';

/**
 * `Object.fromEntries` defines own properties, so even a key "__proto__" stays an ordinary entry
 * that can be compared.
 */
const parse = (header: string) => Object.fromEntries(parseSimpleYaml(header.split('\n')));

// In the third row the rule right below the first doesn't end the header, as the end is sought
// from the third line on. In the fourth no line follows the closing rule, so there is no header
// and the whole text is the body.
test.each([
  ['---\nname: a\n---\n\nbody', ['name: a'], 'body'],
  ['\uFEFF---\r\nname: a\r\n---  \r\nbody\r\n', ['name: a'], 'body\n'],
  ['---\n---\nname: a\n---\nbody', ['---', 'name: a'], 'body'],
  ['---\nname: a\n---', null, '---\nname: a\n---'],
  ['\n---\nname: a\n---\nbody', null, '\n---\nname: a\n---\nbody'],
  ['----\nname: a\n---\nbody', null, '----\nname: a\n---\nbody'],
])('%j is split where its header ends', (text, header, body) => {
  expect(splitSkillText(text)).toEqual({ header, body });
});

// Some rows show where a value stops. "tags: old" is replaced by a list as soon as an item
// follows, and an empty item adds nothing. Keys below "author:" don't become keys of the skill. A
// quote left open doesn't swallow the next line if that looks like a key.
test.each([
  ['name: "a: b" ', { name: 'a: b' }],
  ['# note\n  name : x # y\nno colon\n- item', { name: ['item'] }],
  [`tags: ["a", 'b', , c]`, { tags: ['a', 'b', 'c'] }],
  ['tags: old\n  - "a"\n  -\n- b: c', { tags: ['a', 'b: c'] }],
  [
    'description: >-\n  用一句话\n  说清楚: 好\n\n  再说\nname: x',
    { description: '用一句话 说清楚: 好\n再说', name: 'x' },
  ],
  ['description: |\n  一\n  - 二\nname: x', { description: '一\n- 二', name: 'x' }],
  [
    'description: "第一行：\\"好\\"\n  第二行: x"\nauthor:\n  name: 李雷\n  tags:\n    - x\nname: \'it\'\'s\' # 备注',
    { description: '第一行："好" 第二行: x', author: '', name: "it's" },
  ],
  [
    'description:\n  没有引号，\n\n  分两段\ntags: [a,\n  "b, c"]',
    { description: '没有引号，\n分两段', tags: ['a', 'b, c'] },
  ],
  [
    'name: x # 备注\ntags: [\n  a, # 备注\n  "b: c"\n]\ndescription: "第一行\n第二行 #1"\nauthor:\n\n  name: 李雷\nversion: ~',
    { name: 'x', tags: ['a', 'b: c'], description: '第一行 第二行 #1', author: '', version: '' },
  ],
  ['author:\n  name: 李雷\n  mail: x\nname: y', { author: '', name: 'y' }],
  ['description: "没有合上\nname: "a" 和 "b"', { description: '"没有合上', name: '"a" 和 "b"' }],
  [
    'name: [WIP] 周报\ndescription: "快速" 写周报\n触发词: 周报\ntags: [a] # 一个',
    { name: '[WIP] 周报', description: '"快速" 写周报', 触发词: '周报', tags: ['a'] },
  ],
  ['"name": x\n\'tags\': [a]', { name: 'x', tags: ['a'] }],
  ['constructor: x\n__proto__: y', { constructor: 'x', ['__proto__']: 'y' }],
])('%j is read', (header, values) => {
  expect(parse(header)).toEqual(values);
});

test('tags come as a list or as one text', () => {
  // Only the ASCII comma separates here, so "a，b" with the full-width one stays a single tag.
  expect([normalizeTags('a, b,'), normalizeTags('a，b'), normalizeTags([' a ', '']), normalizeTags(undefined)]).toEqual(
    [['a', 'b'], ['a，b'], ['a'], []],
  );
});

test('a rewrite changes what it was given, and nothing else', () => {
  const text =
    '---\n# 说明\nname: old\nlicense: MIT\ndescription: >-\n  旧的\n  说明\ntags:\n  - a\n\n  - b\n---\n\n正文';
  // The old lines of a changed key go with it, but comments and blank lines stay: the empty line
  // before the closing rule once stood between the two items.
  expect(withHeader(text, { name: 'new', description: '新的\n说明', tags: ['x', ' ', 'y'] })).toBe(
    '---\n# 说明\nname: new\nlicense: MIT\ndescription: 新的 说明\ntags: [x, y]\n\n---\n正文',
  );
  // Without a header one is put in front, its keys in the order of `changes`.
  expect(withHeader('# 标题', { name: 'a', tags: [] })).toBe('---\nname: a\ntags: []\n---\n\n# 标题');
});

test('what is written back is YAML, and reads as it was meant', () => {
  const text = '---\nname: a\nauthor:\n  name: 李雷\ndescription: "旧的\n  说明"\n# 尾注\n---\n正文';
  // Each value would be misread bare: "[" opens a list, ": " and " #" end a text, a comma splits
  // an item and "~" means empty. Only "c" needs no quotes.
  const changes = { name: '[草稿] 周报', description: '用法: 每周 #1 "写"', tags: ['a, b', 'c', 'C # 入门', '~'] };
  const changed = withHeader(text, changes);
  expect(changed).toBe(
    '---\nname: "[草稿] 周报"\nauthor:\n  name: 李雷\ndescription: "用法: 每周 #1 \\"写\\""\n# 尾注\ntags: ["a, b", c, "C # 入门", "~"]\n---\n正文',
  );
  expect(parse(splitSkillText(changed).header!.join('\n'))).toEqual({ ...changes, author: '' });
});
