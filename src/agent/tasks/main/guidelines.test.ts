/*
 * Runs the seeding of LORWEN.md against a temporary folder: for a missing file, an older default,
 * a text with a user's own line and an emptied file. The same older text also serves to check
 * which headings `withoutCodeRules` leaves.
 */
import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { withoutCodeRules } from '../../loop/main/default-guidelines';
import { seedGuidelines } from './guidelines';

test('a new user gets guidelines, and keeps what becomes of them', () => {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-guidelines-'));
  const path = join(userData, 'LORWEN.md');
  const seed = (): void => seedGuidelines({ userData, log: console });
  seed();
  const headings = [
    '## 思维原则',
    '## 约束先行',
    '## 沟通方式',
    '## 技能',
    '## 红线（必须先问用户）',
    '## 通用工程纪律',
    '## 编码准则',
  ];
  expect(readFileSync(path, 'utf8').match(/^## .*/gm)).toEqual(headings);
  const text = readFileSync(path, 'utf8');
  const old = text.replace(
    '- 做法要变',
    '- 新项目从写它的 LORWEN.md 开始：做什么、怎么组织、哪些事不能做。\n- 新建文件夹先定规矩：什么放这里，怎么命名，什么时候清理。\n- 工作区还没有约定时，先把约定补上，再开始干活。\n- 做法要变',
  );
  // The first text differs from the older default only in its line ends and is renewed; the second
  // has a line of the user's and must come back unchanged.
  for (const [before, after] of [
    [old.replaceAll('\n', '\r\n'), text],
    [`${old}- 我的规矩`, `${old}- 我的规矩`],
  ] as const) {
    writeFileSync(path, before);
    seed();
    expect(readFileSync(path, 'utf8')).toBe(after);
  }
  const forJobs = withoutCodeRules(old.replace('最简优先', '最快优先'));
  expect(forJobs.match(/^## .*/gm)).toEqual([...headings.slice(0, 3), '## 通用工程纪律', '## 编码准则']);
  // An empty file is not a missing one, so it isn't filled again.
  writeFileSync(path, '');
  seed();
  expect(readFileSync(path, 'utf8')).toBe('');
});
