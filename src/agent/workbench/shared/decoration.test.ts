/*
 * Checks which emoji `blankDecoration` blanks and which it leaves.
 */
import { expect, test } from 'vitest';
import { blankDecoration } from './decoration';

// The zero characters only hold places, so they are taken out before comparing.
test.each([
  ['🚀 快速开始', ' 快速开始'],
  ['✅ 全部通过！🎉🎉 👨‍👩‍👧', '✅ 全部通过！'],
])('decoration goes from %j', (text, shown) => expect(blankDecoration(text).replaceAll('\0', '')).toBe(shown));

test.each([
  '✅',
  '👍',
  'A ✔ B ✗',
  '✅ 通过，❌ 没通过',
  '⚠️ 会覆盖',
  '心情：😊',
  '难度 🔥🔥，图标换成「🗑️」',
  '🇨🇳 中国 🇯🇵 日本',
  '👍 表示赞成，👎 表示反对',
  '评分 ⭐⭐⭐☆',
  '1️⃣ 打开 ❷ 关闭',
  '气温 20℃ ☂ → ♥ ©',
])('what says something stays: %s', (text) => expect(blankDecoration(text)).toBe(text));
