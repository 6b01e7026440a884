/*
 * Checks carriedMemory with real files in temporary folders, each standing for one computer. One
 * test carries texts and facts from an old computer to the next and expects a merge without
 * doubles; the other brings texts under paths that aren't carried and expects no trace of them.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { carriedMemory } from './carried';
import { getFactStore } from './facts/fact-store';

function computer(texts: Record<string, string>, ...facts: string[]): string {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-'));
  for (const [path, text] of Object.entries(texts)) {
    mkdirSync(dirname(join(userData, path)), { recursive: true });
    writeFileSync(join(userData, path), text);
  }
  for (const fact of facts) getFactStore(join(userData, 'memory')).insert(fact);
  return userData;
}

test('what the agent remembers is there on the next computer, beside what that one knew, also when it comes twice', async () => {
  const old = computer(
    { 'memory/pinned.md': '- 住在杭州\n- 对花生过敏\n', 'memory/daily/2026-03-01.md': '## 2026-03-01\n写了周报\n' },
    '养了一只猫',
    '喜欢爬山',
  );
  const next = computer({ 'memory/pinned.md': '- 住在杭州\n- 用五笔\n' }, '喜欢爬山', '在学日语');
  const { content } = await carriedMemory(old).take(false);
  // The trip through JSON leaves only what an export can hold as text. The second round must add
  // nothing.
  for (let time = 0; time < 2; time++) await carriedMemory(next).bring(JSON.parse(JSON.stringify(content)));
  const text = (path: string): string => readFileSync(join(next, path), 'utf8');
  // The shared line stands once, and the lacking one comes below what was there.
  expect(text('memory/pinned.md')).toBe('- 住在杭州\n- 用五笔\n- 对花生过敏\n');
  expect(text('memory/daily/2026-03-01.md')).toBe('## 2026-03-01\n写了周报\n');
  const facts = getFactStore(join(next, 'memory')).load();
  expect(facts.map((fact) => fact.content)).toEqual(['喜欢爬山', '在学日语', '养了一只猫']);
});

test.each(['../persona.md', 'memory/../x.md', 'storage.key', 'memory/daily/../../x.md', 'experience/a\\b.md'])(
  'a foreign text writes nowhere else: %s',
  async (path) => {
    const userData = computer({});
    await carriedMemory(userData).bring({ texts: { [path]: '!' } });
    // Refused paths are passed over without an error, and nothing lands in the carried places.
    expect((await carriedMemory(userData).take(false)).content).toEqual({ texts: {}, facts: [] });
    // Looks at the very place the path leads to, also outside the folder.
    expect(() => readFileSync(join(userData, path))).toThrow();
  },
);
