import { trimmed, wordsIn } from '../../../base/data/shared/text';
import type { SkillRecord } from '../../../shell/bridge/shared/types';

export const CATEGORIES = ['全部', '写作', '设计', '工具', '资讯', '代码'] as const;
export type Category = (typeof CATEGORIES)[number];

/** A list, or one text as it is typed. */
export function tagsOf(tags: unknown): string[] {
  if (typeof tags === 'string') return wordsIn(tags);
  return Array.isArray(tags) ? tags.map((tag) => trimmed(String(tag))).filter(Boolean) : [];
}

/** `search` in the name, the description or a tag, whatever its letter case. */
export function matchesSkill({ name, description, tags }: SkillRecord, search: string, category: Category): boolean {
  const own = tagsOf(tags);
  const texts = [name, description ?? '', own.join(',')];
  const isFound = texts.some((text) => text.toLowerCase().includes(search.trim().toLowerCase()));
  return isFound && (category === '全部' || own.includes(category));
}
