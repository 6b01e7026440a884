interface Suggestion {
  icon: string;
  label: string;
  prompt: string;
}

const MOST = 5;

const WITHOUT_FOLDER: readonly Suggestion[] = [
  {
    icon: '📝',
    label: '项目总结',
    prompt: '读取工作区的文件，总结这个项目是做什么的、用了哪些技术、有哪些核心模块，输出一份简洁的中文摘要',
  },
  {
    icon: '📋',
    label: '生成README',
    prompt: '分析当前项目，生成一份规范的 README.md，包含项目简介、功能、目录结构、使用方法',
  },
  {
    icon: '🐛',
    label: '代码审查',
    prompt: '审查当前项目的代码，找出潜在 bug、安全问题和可优化点，按严重程度分类列出',
  },
];

/** For folders that hold something of this name, in small letters. */
const BY_NAME: readonly (Suggestion & { fits: RegExp })[] = [
  { fits: /^package\.json$/, icon: '▶️', label: '启动项目', prompt: '读取 package.json，找到启动命令并执行' },
  { fits: /^package\.json$/, icon: '🧪', label: '运行测试', prompt: '读取 package.json，找到测试命令并执行' },
  {
    fits: /^readme(\.md)?$/,
    icon: '📖',
    label: '总结项目',
    prompt: '读取 README.md 和核心文件，总结这个项目的功能和技术栈',
  },
  { fits: /^src$/, icon: '🔍', label: '代码审查', prompt: '审查 src 目录的代码，找出潜在 bug 和可优化点' },
  { fits: /\.py$/, icon: '🐍', label: '运行Python', prompt: '找到主入口文件并运行' },
  { fits: /\.html$/, icon: '🌐', label: '预览页面', prompt: '读取 HTML 文件并分析页面结构' },
];

const ALWAYS: readonly Suggestion[] = [
  {
    icon: '📝',
    label: '项目总结',
    prompt: '读取工作区的文件，总结这个项目是做什么的、用了哪些技术、有哪些核心模块',
  },
  { icon: '🔍', label: '查找TODO', prompt: '搜索工作区所有代码文件，列出包含 TODO、FIXME、HACK 注释的位置' },
  { icon: '📁', label: '文件清单', prompt: '列出当前目录的所有文件和文件夹，整理成树状结构' },
];

/** By the names at the top of the folder; null: none is chosen. */
export function suggestionsFor(names: readonly string[] | null): readonly Suggestion[] {
  if (!names) return WITHOUT_FOLDER;
  const known = names.map((name) => name.toLowerCase());
  const fitting = BY_NAME.filter(({ fits }) => known.some((name) => fits.test(name)));
  return [...fitting, ...ALWAYS].slice(0, MOST);
}
