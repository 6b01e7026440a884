/*
 * Reviews one text and gives findings of four groups. reviewText splits the text, cuts the lines
 * to maxLines and hands both the whole text and the cut lines to the check of each wanted group.
 * The checks give neither their group nor the file, which reviewText adds. They work with patterns
 * and counts and don't parse the code, so a match in a comment or a string counts as well.
 */
import { cutText } from '../../../../../base/data/shared/text';
import { findLongFunctions } from './long-functions';

/**
 * The order is a rank, worst first: the review job sorts by it and takes its counts apart in it.
 */
export const SEVERITIES = ['critical', 'high', 'medium', 'low', 'info'] as const;
export type Severity = (typeof SEVERITIES)[number];
export const GROUPS = ['complexity', 'security', 'performance', 'maintainability'] as const;
export type Group = (typeof GROUPS)[number];

export interface Finding {
  type: Group;
  severity: Severity;
  file: string;
  line: number;
  message: string;
  code?: string;
  suggestion: string;
}

type Found = Omit<Finding, 'type' | 'file'>;

const codeOf = (line: string): string => cutText(line.trim(), 80);

function complexity(text: string, lines: readonly string[]): Found[] {
  const found = findLongFunctions(text).map(
    ({ line, lines }): Found => ({
      severity: lines > 100 ? 'high' : 'medium',
      line,
      message: `函数过长（${lines} 行），建议拆分`,
      suggestion: '将长函数拆分为多个小函数，每个函数只做一件事',
    }),
  );
  for (const [i, line] of lines.entries()) {
    // Depth is the number of leading tabs: 5 are accepted, 6 or 7 give medium, 8 or more give
    // high.
    const depth = /^\t*/.exec(line)![0].length;
    if (depth > 5)
      found.push({
        severity: depth > 7 ? 'high' : 'medium',
        line: i + 1,
        message: `嵌套过深（${depth} 层），可读性差`,
        suggestion: '使用 early return、提取函数、或策略模式减少嵌套',
      });
  }
  // Counts the whole text, so a file is reported as long even when only its first lines are looked
  // at.
  const { length } = text.split('\n');
  if (length > 500)
    found.push({
      severity: length > 1000 ? 'high' : 'medium',
      line: 1,
      message: `文件过长（${length} 行），建议拆分`,
      suggestion: '按功能模块拆分为多个文件',
    });
  return found;
}

/**
 * None of the patterns has the g flag, so test() keeps no position from one line to the next. A
 * line that fits several of them gives one finding for each.
 */
const SECURITY: readonly (readonly [RegExp, Severity, message: string, suggestion: string])[] = [
  [/eval\s*\(/, 'critical', '使用了 eval()，存在代码注入风险', '使用 JSON.parse() 或 Function constructor 替代 eval()'],
  [
    /innerHTML\s*=/,
    'high',
    '直接设置 innerHTML，存在 XSS 风险',
    '只放文字时用 textContent；需要标记时，先用 HTML 净化工具处理',
  ],
  [/document\.write\s*\(/, 'medium', '使用 document.write()，不安全', '使用 DOM API (createElement/appendChild) 替代'],
  [/new Function\s*\(/, 'high', '使用 new Function()，存在代码注入风险', '使用 Function constructor 并校验参数'],
  [/password|secret|token|api_key/i, 'critical', '疑似硬编码密钥/密码', '使用环境变量 (.env) 存储密钥，不要硬编码'],
  [
    /console\.(?:log|warn|error|debug)/,
    'low',
    '生产代码中不应保留 console 输出',
    '删掉这行输出，或改用日志库（例如 winston）',
  ],
  [/Math\.random/, 'medium', 'Math.random() 不适用于安全场景', '安全场景使用 crypto.getRandomValues()'],
  [/\bhttp:\/\/(?!localhost|127\.0\.0\.1)/, 'medium', '使用 HTTP 而非 HTTPS', '将 HTTP 升级为 HTTPS'],
];

const security = (_: string, lines: readonly string[]): Found[] =>
  lines.flatMap((line, i) =>
    SECURITY.filter(([pattern]) => pattern.test(line)).map(([, severity, message, suggestion]) => {
      return { severity, line: i + 1, message, code: codeOf(line), suggestion };
    }),
  );

const performance = (_: string, lines: readonly string[]): Found[] =>
  lines.flatMap((line, i) => {
    const found: Pick<Found, 'message' | 'suggestion'>[] = [];
    if (line.includes('JSON.parse(JSON.stringify('))
      found.push({
        message: '使用 JSON.parse(JSON.stringify()) 深拷贝，大数据量时性能差',
        suggestion: '考虑使用 structuredClone() 或 lodash.cloneDeep()',
      });
    // What stands between the first and the last slash, where the body of a regular expression
    // would be. With one slash or none it is empty: without any, indexOf gives -1 and the slice
    // runs from 0 to 0.
    const betweenSlashes = line.slice(line.indexOf('/') + 1, Math.max(0, line.lastIndexOf('/')));
    if (line.length > 50 && /\.[*+]/.test(betweenSlashes))
      found.push({
        message: '正则表达式可能匹配过多内容（.* / .+）',
        suggestion: '使用更精确的字符类替代 .* 和 .+',
      });
    return found.map((finding) => ({ severity: 'low', line: i + 1, ...finding }));
  });

const maintainability = (_: string, lines: readonly string[]): Found[] =>
  lines.flatMap((line, i) => {
    const marker = /\b(?:TODO|FIXME|HACK|XXX|TEMP)\b/.exec(line)?.[0];
    const isDeclaration = /const|let|var|import|require/.test(line);
    // Finds whole numbers of three or more digits that begin with 3 to 9: 404 and 5000, but not
    // 200, 1000, 500px or 404.5. A line with one of the words above is passed over for numbers,
    // though not for markers.
    const number = isDeclaration ? null : /(?<![\w.])[3-9]\d{2,}(?!\w|\.\d)/.exec(line)?.[0];
    const found: Found[] = [];
    if (marker)
      found.push({
        severity: 'info',
        line: i + 1,
        message: `代码中包含标记: ${marker}`,
        code: codeOf(line),
        suggestion: '及时处理 TODO/FIXME，避免技术债务积累',
      });
    if (number)
      found.push({
        severity: 'low',
        line: i + 1,
        message: `疑似魔法数字: ${number}`,
        suggestion: '将数字提取为命名常量',
      });
    return found;
  });

/**
 * The Record type makes the compiler ask for a check for each entry of GROUPS.
 */
const CHECKS: Record<Group, (text: string, lines: readonly string[]) => Found[]> = {
  complexity,
  security,
  performance,
  maintainability,
};

export function reviewText(text: string, file: string, groups: readonly Group[], maxLines: number): Finding[] {
  const lines = text.split('\n').slice(0, maxLines);
  return groups.flatMap((type) =>
    CHECKS[type](text, lines).map(({ severity, line, ...more }) => ({ type, severity, file, line, ...more })),
  );
}
