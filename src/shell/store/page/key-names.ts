/** How data are named to the user; any other key goes by itself. */
const NAMES = new Map(
  Object.entries({
    diaries: '日记',
    tasks: '任务',
    transactions: '账单',
    budgets: '预算',
    stickynotes: '便利贴',
    studyGoals: '学习目标',
    moodRecords: '心情记录',
    checkInData: '打卡数据',
    aiChatHistory: 'AI 聊天记录',
    agentChatHistory: 'Agent 聊天记录',
    workModeProjects: '思维链项目',
    dailyReflections: '每日一省',
    mediaCollection: '书影音收藏',
    knowledgeCards: '知识卡片',
    knowledgeSettings: '知识库设置',
    bodyStats: '身体数据',
    challengeEvents: '挑战记录',
    lifeSimStats: '人生养成数据',
    trash: '回收站',
    agentSessions: 'Agent 会话',
    lifeDesignSession: '人生设计会话',
    lifeDesignBlueprints: '人生设计蓝图',
  }),
);

/**
 * Joins the names with the Chinese list comma in the order given; duplicates stay. A key that
 * `NAMES` doesn't have appears as it is, so ['tasks', 'userName'] becomes '任务、userName', and no
 * keys give an empty text.
 */
export function keyNames(keys: readonly string[]): string {
  return keys.map((key) => NAMES.get(key) ?? key).join('、');
}
