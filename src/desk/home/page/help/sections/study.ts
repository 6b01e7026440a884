/*
 * Holds the help text on study goals. The categories and the length of the progress history come
 * from the shared rules; the step of 10% between greetings is plain text.
 */
import { GOAL_CATEGORIES, MAX_LOG_ENTRIES } from '../../../../../life/study/shared/goals';
import type { HelpSection } from '../section';

export const study: HelpSection = {
  title: '学习目标',
  text: `## 学习目标

把「我想学」变成「还差多少」。目标放在「工具 → 规划」里。

### 定一个目标

- **名称**：比如「读完《三体》」
- **总量和单位**：比如 300 页、12 章、30 天，总量要大于 0
- **分类**：${GOAL_CATEGORIES.join('、')}
- **截止日期**：想定就定。定了以后，会算出今天该完成多少

### 更新进度

- 点加号、减号，一次走一个单位
- 点进度上的数字，可以直接填现在到哪儿了
- 每次变化都会记进「进度历史」，同一天的合在一起，最多留 ${MAX_LOG_ENTRIES} 条

### 看全局

- 上面几张卡是总目标、已完成、进行中和完成率，还有连续学习的天数
- 可以按分类筛选，按创建时间、完成进度或名称排序，正着倒着都行

每往前走总量的 10%，Lorwen会跟你打个招呼；走到 100%，一起庆祝。`,
};
