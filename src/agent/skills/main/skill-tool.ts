/*
 * Loads a skill by name and hands the agent its text, extended by the full paths of its bundled
 * files and by rules for carrying it out. The tool looks the skill up in the workspace and app
 * folders, builds the instructions, notes the use in the store and returns the result with a label
 * for the source. Hidden skills are refused like unknown ones.
 */
import { createHash } from 'node:crypto';
import { basename, dirname, join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import type { ToolContext } from '../../tools/main/context';
import { toolClass } from '../../tools/main/tool';
import { type FoundSkill, findSkill, SKILL_FILE } from './skill-file';
import { listSkillFiles } from './skill-files';
import { skillFolders, sourceToLabel } from './skill-folders';

const MAX_FILES_SHOWN = 30;

export const SkillTool = toolClass({
  name: 'use_skill',
  description:
    'Load and apply a specified skill instruction set. Call this tool when the user requests to use a skill.',
  inputSchema: {
    type: 'object',
    properties: {
      skill_name: { type: 'string', description: 'Skill name (select from the available skills list)' },
    },
    required: ['skill_name'],
  },
  implementation({ skill_name: name }, context) {
    const { workDir, appDataDir, hiddenSkills } = context;
    const skill = findSkill(name, skillFolders(workDir, appDataDir), hiddenSkills);
    if (!skill) throw new Error(`未找到技能：${name}。请检查技能名称是否正确。`);
    // The order matters: the section on files speaks of relative paths mentioned "above", so it
    // has to follow the skill's own text.
    const instructions = skill.content + filesText(skill) + executionDirective(skill);
    // A rough estimate of three characters per token; the log line appears from 12,001 characters
    // on.
    const tokens = Math.ceil(instructions.length / 3);
    if (tokens > 4000) console.info(`[SkillTool] 技能「${name}」较长，约 ${tokens} tokens`);
    recordUse(context, skill);
    const label = sourceToLabel(skill.source);
    return {
      skill_name: name,
      description: skill.description,
      instructions,
      source: label,
      message: `已加载技能「${name}」（来源：${label}，约 ${tokens} tokens）。已识别全部步骤，将完整执行。`,
    };
  },
});

/** Its text speaks of them by paths that begin in its folder, while the agent works in another. */
function filesText({ path }: FoundSkill): string {
  // Only a skill in a SKILL.md has a folder to itself. One kept as a loose file, like skills/a.md,
  // lies among other skills, whose files must not be shown as its own.
  const folder = dirname(path);
  const files = basename(path) === SKILL_FILE ? listSkillFiles(folder).filter((file) => file.path !== SKILL_FILE) : [];
  if (files.length === 0) return '';
  const shown = files.slice(0, MAX_FILES_SHOWN).map((file) => `- ${join(folder, file.path)}`);
  // The last line gives the total, not the rest: 45 files show as 30 paths and "共 45 个".
  const more = files.length > shown.length ? [`- …共 ${files.length} 个`] : [];
  const about = `这个技能的文件都在 ${folder} 里。上文提到的相对路径从这个文件夹算起，读取和运行时请写完整路径：`;
  return ['\n\n---', '', '## 技能自带的文件', '', about, ...shown, ...more].join('\n');
}

/** Skills in other languages ask questions, too: none may be told to go on without the answer. */
function executionDirective({ name, content }: FoundSkill): string {
  // These words merely choose the stronger wording. A skill that matches none of them is told to
  // run through, but still to wait where it wants the user asked.
  const isInteractive = /确认|询问|设计方向|风格/.test(content);
  const rules = isInteractive
    ? ['按步骤执行，遇到需要用户确认或选择的步骤，**停下来等待用户回复**', '所有步骤完成后，向用户汇报完整结果']
    : [
        '**完整执行所有步骤**，不要中途停止；只有技能要求先问用户时，才停下来等待用户回复',
        '最终产物必须是技能要求的输出格式',
        '所有步骤完成后，向用户汇报完整结果',
      ];
  return [
    '\n\n---',
    '',
    '## ⚠️ 执行指引',
    '',
    `你已加载技能「${name}」${isInteractive ? '（交互类技能）' : ''}。`,
    '',
    '执行规则：',
    ...rules.map((rule, i) => `${i + 1}. ${rule}`),
  ].join('\n');
}

/** Tells later which skills are in use and whether they have changed. */
function recordUse({ store, now }: ToolContext, { name, source, content }: FoundSkill): void {
  // Eight hex digits serve to notice a change in the text, not to protect it.
  const fileHash = createHash('md5').update(content).digest('hex').slice(0, 8);
  const use = { name, source, lastUsed: now().toISOString(), fileHash };
  // Bookkeeping must not cost the agent the skill: an error thrown here is logged, and the tool
  // still returns its instructions.
  try {
    // The new entry comes last, so it replaces an older one of the same name and leaves the
    // others. A store without entries yet starts from an empty object.
    store.update('agentSkillMeta', (uses) => Object.fromEntries([...Object.entries(uses ?? {}), [name, use]]));
  } catch (error) {
    console.warn('[SkillTool] 记录技能元数据失败:', errorMessage(error));
  }
}
