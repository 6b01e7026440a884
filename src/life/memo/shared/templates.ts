/** Writing templates by the value of their entry in the editor's list. */
export const TEMPLATES = new Map([
  ['day-summary', ['今日总结：', '', '1. 完成的事情：', '2. 未完成的事情：', '3. 收获与反思：']],
  ['tomorrow-plan', ['明日计划：', '', '1. ', '2. ', '3. ']],
  ['gratitude', ['感恩日记：', '', '今天想要感恩的人或事：', '', '1. ', '2. ', '3. ']],
  ['mood-record', ['今日心情：', '', '情绪状态：', '触发事件：', '如何应对：']],
  ['learning', ['学习记录：', '', '学习内容：', '关键收获：', '待解决的问题：']],
]);
