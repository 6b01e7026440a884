import { mkdtempSync, readFileSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { seedGuidelines } from './guidelines';

test('a new user gets guidelines, and keeps what becomes of them', () => {
  const userData = mkdtempSync(join(tmpdir(), 'lorwen-guidelines-'));
  const path = join(userData, 'LORWEN.md');
  const seed = (): void => seedGuidelines({ userData, log: console });
  seed();
  expect(readFileSync(path, 'utf8').match(/^## .*/gm)).toEqual([
    '## 思维原则',
    '## 约束先行',
    '## 沟通方式',
    '## Skill 引导规则',
    '## 红线（必须先问用户）',
    '## 通用工程纪律',
    '## 编码准则',
  ]);
  writeFileSync(path, '');
  seed();
  expect(readFileSync(path, 'utf8')).toBe('');
});
