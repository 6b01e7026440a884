/*
 * Turns the error text of a failed tool call into a classification with suggestions. The shared
 * classifier does the judging; this tool adds hints for the tool that failed and describes an
 * automatic fix where the classifier offers one. It changes nothing itself.
 */
import { ownValue } from '../../../../base/data/shared/objects';
import { cutText } from '../../../../base/data/shared/text';
import { toolClass } from '../../main/tool';
import { classify, severityLabel } from '../../shared/error-classifier';

/**
 * Keyed by the tool's name. A tool without an entry gets the classifier's suggestions alone.
 */
const HINTS: Record<string, readonly string[]> = {
  file_edit: [
    'file_edit 失败通常是因为 old_string 与文件内容不完全匹配',
    '用 file_read 读取文件，确认要替换的确切文本',
    '注意缩进、空格、换行是否完全一致',
  ],
  bash: ['检查命令语法是否正确', '如果是 Windows，注意路径分隔符用 / 或 \\', '检查命令参数中是否有需要转义的特殊字符'],
  file_write: [
    '检查目标目录是否存在（先用 file_mkdir 创建）',
    '检查文件内容是否超过 1MB 限制',
    '检查路径是否在工作区内',
  ],
};

export const ErrorRecoveryTool = toolClass({
  name: 'analyze_error',
  brief: '分析工具的报错，给出修复建议。',
  description:
    'Analyze an error from a failed tool call. Returns error classification, severity, and specific fix suggestions. Use this whenever a tool call fails to get actionable guidance.',
  inputSchema: {
    type: 'object',
    properties: {
      tool_name: { type: 'string', description: 'Name of the failed tool (e.g. file_write, bash, file_edit)' },
      error: { type: 'string', description: 'Error message (full text)' },
      tool_args: {
        type: 'object',
        description: 'Original arguments of the failed tool (optional, for more precise analysis)',
      },
      context: { type: 'string', description: 'Additional context (e.g. "while writing package.json")' },
    },
    required: ['tool_name', 'error'],
  },
  implementation({ tool_name, error, context }) {
    // Only the error text decides the classification; the tool's name merely selects the extra
    // hints.
    const { type, severity, message, suggestions, autoFix } = classify(error);
    // The hints follow the classifier's suggestions. auto_fix appears only if there is a fix, and
    // it names a call that the model would have to make; "context" is handed back as it came, and
    // left out when empty.
    return {
      success: true,
      classification: { type, severity, message, severity_label: severityLabel(severity) },
      suggestions: [...suggestions, ...(ownValue(HINTS, tool_name) ?? [])],
      tool_name,
      error_original: cutText(error, 500),
      ...(autoFix && {
        auto_fix: {
          available: true,
          ...autoFix,
          instruction: `可以自动修复: 调用 ${autoFix.tool}(${JSON.stringify(autoFix.args)})`,
        },
      }),
      ...(context ? { context } : {}),
    };
  },
});
