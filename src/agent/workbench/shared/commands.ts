import { SLASH_COMMANDS } from './slash-commands';

export const helpText = (): string =>
  [
    '可用命令:',
    ...SLASH_COMMANDS.map(({ cmd, desc }) => `${`${cmd} `.padEnd(10)}— ${desc}`),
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
