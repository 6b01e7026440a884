/*
 * Follows skills from one user data folder to another: packed on the old computer, unpacked into a
 * waiting folder on the next, then installed from there after a confirmation. Real temporary
 * folders are used, so the checks read what is on disk. The last test feeds in paths that point
 * outside the waiting folder.
 */
import { mkdirSync, mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { expect, test } from 'vitest';
import { broughtDir, broughtSkills, carriedSkills } from './carried';
import { SkillInstaller } from './install/installer';
import { SkillLibrary } from './skill-library';

function computer(files: Record<string, string>) {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-'));
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(userData, 'skills', path)), { recursive: true });
    writeFileSync(join(userData, 'skills', path), text);
  }
  return userData;
}

const skill = (name: string, text = '做事') => `---\nname: ${name}\n---\n${text}`;

test('own skills come to the next computer whole, replace none there, and are reviewed like any from outside', async () => {
  const old = computer({
    'weekly/SKILL.md': skill('周报'),
    'weekly/parts/form.md': '表格',
    'tidy/SKILL.md': skill('整理', '旧电脑的做法'),
    'tidy/run.sh': '#!/bin/sh',
    'same.md': skill('一样'),
  });
  // `tidy` shares its name but not its text, so it comes under a new name; `same.md` has equal
  // content and is skipped.
  const next = computer({ 'tidy/SKILL.md': skill('整理', '新电脑的做法'), 'same.md': skill('一样') });
  const { content } = await carriedSkills(old).take(false);
  // The round trip through JSON shows that the packed content survives as plain text.
  await carriedSkills(next).bring(JSON.parse(JSON.stringify(content)));
  expect(broughtSkills(next).sort()).toEqual(['周报', '整理（导入）']);

  const library = new SkillLibrary(next);
  const installer = new SkillInstaller({
    library,
    now: Date.now,
    fetch,
    utilityModel: () => null,
    brought: broughtDir(next),
  });
  const asked = await installer.install({ type: 'brought' });
  if (!('needConfirm' in asked)) throw new Error('a script has to be asked about');
  expect(asked.reviews.find(({ name }) => name === '整理（导入）')?.verdict).toBe('caution');
  // The waiting folder is already empty before the user confirms; the pending token leads to the
  // rest.
  expect(broughtSkills(next)).toEqual([]);
  const selected = asked.reviews.map(({ index }) => index);
  await installer.install({ type: 'confirm', pendingToken: asked.pendingToken, selected });
  const text = (path: string): string => readFileSync(join(next, 'skills', path), 'utf8');
  expect([text('周报/parts/form.md'), text('tidy/SKILL.md')]).toEqual(['表格', skill('整理', '新电脑的做法')]);
  expect(text('整理（导入）/SKILL.md')).toContain('旧电脑的做法');
});

test.each(['../x', '..', 'a/../../x'])('a foreign text writes nowhere else: %s', async (path) => {
  const userData = computer({});
  await carriedSkills(userData).bring({ [path]: { 'SKILL.md': 'IQ==' }, fine: { [path]: 'IQ==' } });
  expect(broughtSkills(userData)).toEqual([]);
  // From the waiting folder, both `../x` and `a/../../x` would end up at this place.
  expect(() => readFileSync(join(userData, 'x'))).toThrow();
});
