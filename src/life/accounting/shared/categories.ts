import type { CustomCategory, TransactionRecord } from '../../../shell/store/shared/records';

export type TransactionType = TransactionRecord['type'];

/** "其他" belongs to both types. */
export const PRESET_CATEGORIES: Readonly<Record<TransactionType, readonly string[]>> = {
  expense: ['餐饮', '交通', '购物', '娱乐', '医疗', '信用卡还款', '礼物', '其他'],
  income: ['工资', '奖金', '兼职', '彩票', '赠与', '其他'],
};

export function isTransactionType(type: unknown): type is TransactionType {
  return type === 'income' || type === 'expense';
}

/** The presets of a type, then the user's own names in the order in which they were added. */
export function categoriesOf(type: TransactionType, custom: readonly CustomCategory[]): string[] {
  const own = custom.filter((category) => category.type === type).map((category) => category.name);
  return [...new Set([...PRESET_CATEGORIES[type], ...own])];
}
