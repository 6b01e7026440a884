/*
 * Runs nameFilter over one fixed list of paths, then checks which folder names a pattern mentions
 * itself and which patterns throw.
 */
import { expect, test } from 'vitest';
import { nameFilter } from './name-filter';

/**
 * The table below points at these paths by index, so their order matters.
 */
const FILES = [
  'a.js',
  'b.tsx',
  'src/a.js',
  'src/comp/b.tsx',
  'src/comp/b.test.tsx',
  'app/[id]/page.tsx',
  'dist/a.js',
  '.github/workflows/ci.yml',
  '报告(1).docx',
  'b{1}.txt',
];

test.each<[string, number[]]>([
  ['*.js', [0, 2, 6]],
  ['*.{js,tsx}', [0, 1, 2, 3, 4, 5, 6]],
  ['*.js, *.yml', [0, 2, 6, 7]],
  ['*.js **/*.yml', [0, 2, 6, 7]],
  ['b.tsx, ci.yml', [1, 3, 7]],
  ['/*.js', [0]],
  ['./*.js', [0]],
  ['comp/*.tsx', []],
  ['src/comp/*.tsx', [3, 4]],
  ['**/comp/*.tsx', [3, 4]],
  ['src/*', [2]],
  ['src/', [2, 3, 4]],
  ['comp', [3, 4]],
  ['app/[id]', [5]],
  ['app/[id]/*', [5]],
  ['app/\\[id\\]/*', [5]],
  ['[ab].js', [0, 2, 6]],
  ['{src,app}/**/*.tsx', [3, 4, 5]],
  ['!*.{js,tsx}', [7, 8, 9]],
  ['*.tsx,!*.test.tsx', [1, 3, 5]],
  ['{*.tsx,!*.test.tsx}', [1, 3, 5]],
  ['*.tsx !*.test.tsx', [1, 3, 5]],
  ['*.js,*.tsx,!src,', [0, 1, 5, 6]],
  ['!*.js, !*.tsx', [7, 8, 9]],
  ['b{1}.txt', [9]],
  ['*.{js}', [0, 2, 6]],
  ['.', [0, 1, 2, 3, 4, 5, 6, 7, 8, 9]],
  ['报告(1).docx', [8]],
  ['.GITHUB/**', [7]],
])('%s', (pattern, found) => {
  const { fits } = nameFilter(pattern);
  expect(FILES.filter(fits)).toEqual(found.map((i) => FILES[i]));
});

test('a pattern speaks of the folders that it names, and of no others', () => {
  const spoken = (pattern: string): string[] =>
    ['dist', '.github', 'node_modules'].filter((name) => nameFilter(pattern).names(name));
  // Parts that begin with a wildcard name no folder, and neither does what "!" leaves out.
  expect(['dist/*.js', '{dist,.github}/**', '**/*', '*.js', '!dist/**', 'dist'].map(spoken)).toEqual([
    ['dist'],
    ['dist', '.github'],
    [],
    [],
    [],
    ['dist'],
  ]);
});

// The error has to quote the pattern as given. "!dist,src" is refused because a leading exclusion
// followed by an inclusion is ambiguous.
test.each([
  '',
  '*.{js,ts',
  'src/[a*',
  '^src/.*',
  '.*\\.js',
  '.*\\.(js|ts)$',
  '../a/*.js',
  '!(*.min).js',
  'src/!(a)/*',
  '!dist,src',
])('%j is refused rather than finding nothing', (pattern) =>
  expect(() => nameFilter(pattern)).toThrow(`「${pattern}」`),
);
