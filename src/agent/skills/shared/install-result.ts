import type { SkillInstallResult, SkillReviewEntry } from '../../../shell/bridge/shared/types';

type Installed = Extract<SkillInstallResult, { success: true }>;

function reviewNote(reviews: readonly SkillReviewEntry[] = []): string {
  const unreviewed = reviews.filter(({ verdict }) => verdict === 'unreviewed');
  if (unreviewed.length > 0)
    return `注意：${unreviewed.length} 个技能未审查（${unreviewed[0]!.reason || '审查未完成'}）`;
  return reviews.length > 0 ? '安全审查通过' : '';
}

/** What was installed, how it was judged, what was refused, and what can't be used yet, since the user has hidden its name. */
export function doneLine(answer: Installed, hiddenNames: readonly string[] = []): string {
  const { skills, skipped = [] } = answer;
  const note = 'reviews' in answer ? reviewNote(answer.reviews) : '已确认审查风险';
  const refused = skipped.length > 0 ? `；未安装：${skipped.join('、')}` : '';
  const hidden = skills.filter((name) => hiddenNames.includes(name));
  const unseen = hidden.length > 0 ? `；「${hidden.join('、')}」你隐藏过，在技能库底部「已隐藏」里恢复后才能用` : '';
  return `✓ 已安装「${skills.join('、')}」${note && `（${note}）`}${refused}${unseen}`;
}
