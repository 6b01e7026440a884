/** What the buttons of the chat's side panel ask, in the user's voice. The system prompt brings the data along. */
export const QUICK_COMMANDS: Readonly<Record<string, string>> = {
  'daily-summary':
    '帮我总结一下今天：结合今天的日记、任务完成情况、收支和学习进度一起说，150 字以内，语气轻松自然一点。',
  'weekly-review': '给我这一周的回顾：任务完成得怎么样，收支分析一下，学习到哪一步了，再给下周提几条建议。',
  'finance-overview':
    '分析一下我这个月的账单记录：收入和支出的结构、钱主要花在哪几类、有没有超支的风险，再给点省钱建议。',
  'study-progress': '看看我所有的学习目标：哪些进展不错，哪些该加快了，再说说接下来怎么安排比较好。',
  'anomaly-detect': '帮我找找这个月有没有异常支出：比同类支出的平均水平高出 50% 以上就算，列出来，再说说多少算合理。',
};
