/** What the page does itself, without the agent: the menu, "/help" and the handbook list it. */
export const SLASH_COMMANDS = [
  { cmd: '/new', desc: '新建会话' },
  { cmd: '/compact', desc: '压缩对话历史，释放 token' },
  { cmd: '/cost', desc: '查看 token 用量' },
  { cmd: '/clear', desc: '清空对话' },
  { cmd: '/memory', desc: '编辑 LORWEN.md' },
  { cmd: '/model', desc: '查看/切换模型' },
  { cmd: '/help', desc: '显示帮助' },
  { cmd: '/review', desc: '审查当前工作区代码' },
  { cmd: '/init', desc: '初始化 LORWEN.md' },
  { cmd: '/permissions', desc: '查看/修改权限' },
  { cmd: '/auth', desc: '一键授权/取消授权本次会话' },
  { cmd: '/status', desc: '查看当前状态' },
  { cmd: '/skills', desc: '打开技能库' },
  { cmd: '/workspace', desc: '切换工作区' },
] as const;

export interface SlashItem {
  cmd: string;
  desc: string;
  isSkill?: boolean;
}

function score({ cmd, desc }: SlashItem, query: string): number {
  const command = cmd.toLowerCase();
  const typed = query.toLowerCase();
  const word = typed.slice(1);
  if (!word) return 0;
  if (command === typed) return 100;
  if (command.startsWith(typed)) return 80;
  if (command.includes(typed)) return 60;
  return desc.toLowerCase().includes(word) ? 30 : -1;
}

/** The entries that fit a typed "/word", the best first. Those that fit alike: the shorter ones. */
export function matchingItems(items: readonly SlashItem[], query: string): SlashItem[] {
  return items
    .map((item) => ({ item, fit: score(item, query) }))
    .filter(({ fit }) => fit >= 0)
    .sort((a, b) => b.fit - a.fit || (a.fit > 0 ? a.item.cmd.length - b.item.cmd.length : 0))
    .map(({ item }) => item);
}

/** "/name and more": the skill with the longest name that fits. */
export function matchSkill<S extends { name: string }>(
  skills: readonly S[],
  text: string,
): { skill: S; args: string } | null {
  if (!text.startsWith('/')) return null;
  const typed = text.slice(1).toLowerCase();
  const isCalled = (name: string): boolean => typed.startsWith(name) && /^(?:\s|$)/.test(typed.slice(name.length));
  const named = skills.filter(({ name }) => name && isCalled(name.toLowerCase()));
  const [skill] = named.sort((a, b) => b.name.length - a.name.length);
  return skill ? { skill, args: text.slice(1 + skill.name.length).trim() } : null;
}

export function skillPrompt(name: string, args: string): string {
  const task = `请使用 use_skill 工具加载「${name}」技能，并严格按照该技能的流程和要求完成我的请求。`;
  return args ? `${task}\n\n我的要求：\n${args}` : task;
}
