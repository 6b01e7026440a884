/*
 * Checks how skills are found by search and category, how tags are read, and which sentence
 * `doneLine` makes of an installation's result.
 */
import { expect, test } from 'vitest';
import type { SkillRecord, SkillReviewEntry } from '../../../shell/bridge/shared/types';
import { doneLine } from './install-result';
import { type Category, matchesSkill, tagsOf } from './skill-list';

const skill = { name: 'Weekly-Report', description: '写周报', tags: ['写作', 'docs'] } as unknown as SkillRecord;

// The search is trimmed and ignores letter case. "docs" is found among the tags, yet the fourth
// row fails because the category has to be a tag too.
test.each<[string, Category, boolean]>([
  ['', '全部', true],
  [' WEEKLY ', '全部', true],
  ['周报', '写作', true],
  ['docs', '代码', false],
  ['月报', '全部', false],
])('%j in %s', (search, category, expected) => expect(matchesSkill(skill, search, category)).toBe(expected));

test('tags come as a list or as one text', () => {
  // Unlike `normalizeTags`, this also splits at the full-width comma.
  expect(tagsOf(' a, b，,c ')).toEqual(['a', 'b', 'c']);
  expect(tagsOf([' a ', '', 3])).toEqual(['a', '3']);
  expect(tagsOf(undefined)).toEqual([]);
});

/**
 * Only the first entry gets a reason, which shows that the note quotes the first unreviewed skill
 * and counts the rest.
 */
const reviewed = (...verdicts: SkillReviewEntry['verdict'][]): SkillReviewEntry[] =>
  verdicts.map((verdict, index) => ({ index, name: `s${index}`, verdict, reason: index ? '' : '未配置小工具模型' }));

test('an installation says how it was judged and what it refused', () => {
  const done = { success: true, skills: ['一', '二'], skipped: [] } as const;
  const line = (more: object) => doneLine({ ...done, ...more } as unknown as Parameters<typeof doneLine>[0]);
  expect(line({ reviews: reviewed('safe', 'safe') })).toBe('✓ 已安装「一、二」（安全审查通过）');
  expect(line({ reviews: reviewed('unreviewed', 'unreviewed') })).toBe(
    '✓ 已安装「一、二」（注意：2 个技能未审查（未配置小工具模型））',
  );
  expect(line({ confirmedAfterReview: true, skipped: ['../x（名称包含非法字符）'] })).toBe(
    '✓ 已安装「一、二」（已确认审查风险）；未安装：../x（名称包含非法字符）',
  );
  // An empty list of reviews gives no note and no brackets. "三" is hidden but wasn't installed, so
  // it isn't mentioned.
  expect(doneLine({ ...done, skills: ['一', '二'], skipped: [], reviews: [] }, ['二', '三'])).toBe(
    '✓ 已安装「一、二」；「二」你隐藏过，在技能库底部「已隐藏」里恢复后才能用',
  );
});
