const HELP = [
  ['/new', '新建会话'],
  ['/compact', '压缩对话历史，释放 token 空间'],
  ['/cost', '查看 token 用量和剩余轮次'],
  ['/clear', '清空对话'],
  ['/memory', '编辑 LORWEN.md 行为准则'],
  ['/model', '查看/切换模型'],
  ['/status', '查看当前状态'],
  ['/skills', '打开技能库'],
  ['/workspace', '切换工作区'],
  ['/review', '审查当前工作区代码'],
  ['/init', '初始化 LORWEN.md'],
  ['/permissions', '查看/修改权限设置'],
  ['/help', '显示此帮助'],
] as const;

export const helpText = (): string =>
  [
    '可用命令:',
    ...HELP.map(([cmd, text]) => `${cmd.length < 10 ? cmd.padEnd(10) : `${cmd} `}— ${text}`),
    '',
    '提示：已安装的技能可用「/技能名」直接调用，输入 / 打开命令菜单。',
  ].join('\n');

/** The first word could be one, which "/Users/li/report.md" can't. */
export const startsWithCommand = (text: string): boolean => /^\/[\p{L}\p{N}_-]+(?:\s|$)/u.test(text);

/** "/Model  deepseek-flash" is "/model" with "deepseek-flash". What stands `below` a command alone isn't meant for it. */
export function readCommand(text: string): { cmd: string; words: string; below: string } {
  const [cmd = ''] = text.split(/\s/, 1);
  const behind = text.slice(cmd.length);
  const rest = behind.trim();
  const isAlone = /^[^\S\n]*\n/.test(behind);
  return { cmd: cmd.toLowerCase(), words: isAlone ? '' : rest, below: isAlone ? rest : '' };
}
