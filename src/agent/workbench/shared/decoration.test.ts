import { expect, test } from 'vitest';
import { blankDecoration } from './decoration';

test.each([
  ['🚀 快速开始', ' 快速开始'],
  ['好了 🎉，见 a.md 👨‍👩‍👧', '好了，见 a.md'],
  ['完成！🎉🎉', '完成！'],
])('decoration goes from %j', (text, shown) => expect(blankDecoration(text).replaceAll('\0', '')).toBe(shown));

test.each([
  '✅',
  '👍',
  'A ✔ B ✗',
  '✅ 通过，❌ 没通过',
  '⚠️ 会覆盖',
  '心情：😊',
  '图标换成「🗑️」',
  '中国 🇨🇳 日本 🇯🇵',
  '评分 ⭐⭐⭐☆',
  '1️⃣ 打开 ❷ 关闭',
  '气温 20℃ ☂ → ♥ ©',
])('what says something stays: %s', (text) => expect(blankDecoration(text)).toBe(text));
