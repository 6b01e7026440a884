/*
 * Defines the tool with which the agent saves a text as a skill in the user's library. `targets`
 * and `implementation` clean and refuse a name by the same two helpers, so they agree on which
 * names are possible. The file is written first; only then is the skill looked up by the name in
 * its own text, and the message tells whether calling that name would reach the new file, a
 * different one or none.
 */
import { RESERVED_NAME } from '../../../base/files/main/paths';
import { changeUserText } from '../../../base/files/main/user-text';
import type { ToolContext } from '../../tools/main/context';
import { toolClass } from '../../tools/main/tool';
import { splitSkillText } from '../shared/skill-text';
import { findSkill, parseSkillText } from './skill-file';
import { skillFolders, sourceToLabel } from './skill-folders';
import { SkillLibrary } from './skill-library';

const HEADER_MISSING = `技能内容必须以 YAML frontmatter 开头（第一行为 ---），格式：
---
name: 技能名
description: 描述
tags: [标签]
---

正文内容`;

export const CreateSkillTool = toolClass({
  name: 'create_skill',
  brief: '把一件常做的事存成技能。先用 use_skill 加载「制作技能」，照它的流程写好 content。',
  description:
    'Create a new skill and save it to the Lorwen skills directory. Use under the guidance of the "制作技能" skill. Saved skills are immediately available for discovery and invocation.',
  inputSchema: {
    type: 'object',
    properties: {
      skill_name: {
        type: 'string',
        description: 'Skill name (Chinese, concise summary of purpose, matching the frontmatter name field)',
      },
      content: {
        type: 'string',
        description:
          'Complete skill file content, including YAML frontmatter (--- wrapped name/description/tags) and body instructions',
      },
    },
    required: ['skill_name', 'content'],
  },
  // A refused name gives no target rather than an error; `skillOf` is what throws, with the reason
  // for the user.
  targets(args, context) {
    const name = cleanName(args.skill_name);
    return refusalOfName(name) ? [] : [{ path: skillFile(name, args.content, context), operation: 'write' }];
  },
  check: skillOf,
  implementation(args, context) {
    // Beyond checking, `skillOf` gives the cleaned name and the text without leading blanks, and
    // these are what gets written.
    const { name, content } = skillOf(args);
    const path = skillFile(name, content, context);
    changeUserText(path, () => content);
    // It is called by the name in its text.
    const { name: called } = parseSkillText(content, path);
    // The file is already saved here; hiding only decides whether the skill can be called.
    if (context.hiddenSkills.includes(called)) {
      const message = `技能「${called}」已保存，但用户隐藏过同名的技能，现在还不能调用：请用户在技能库底部的「已隐藏」里恢复它`;
      return { skill_name: called, path, message };
    }
    const used = findSkill(called, skillFolders(context.workDir, context.appDataDir));
    // A different path means that another file answers to this name, so a plain success message
    // would mislead.
    if (used && used.path !== path) {
      const other = `${sourceToLabel(used.source)}里有同名的技能（${used.path}），调用时用的是那一个`;
      return {
        skill_name: called,
        path,
        message: `技能「${called}」已保存，但${other}：换个名字再存，或者问用户要留哪个`,
      };
    }
    return {
      skill_name: called,
      path,
      message: `技能「${called}」已创建并保存，立即可被识别和调用`,
      hint: `用户可在 Agent 技能库中看到这个新技能，或直接说「请用「${called}」完成：」来调用`,
    };
  },
});

/**
 * Content is turned into text here because `targets` hands it over without the checks of
 * `skillOf`.
 */
function skillFile(name: string, content: unknown, { appDataDir }: ToolContext): string {
  if (!appDataDir) throw new Error('无法获取用户数据目录');
  return new SkillLibrary(appDataDir).fileFor(name, String(content ?? ''));
}

/**
 * `周报: a/b` becomes `周报 ab`. Anything but a string becomes empty, which is then refused.
 */
const cleanName = (name: unknown): string => (typeof name === 'string' ? name.replace(/[\\/:*?"<>|]/g, '').trim() : '');

function refusalOfName(name: string): string | null {
  if (!name) return '技能名称无效，请使用中文或字母数字组合';
  // Dots survive the cleaning, so `../` arrives as `..`, which would lead to a parent folder.
  const isReserved = RESERVED_NAME.test(name) || /^\.+$/.test(name);
  return isReserved ? `「${name}」是 Windows 保留名称，不能作为技能名` : null;
}

function skillOf({ skill_name, content }: { skill_name: string; content: string }): { name: string; content: string } {
  const name = cleanName(skill_name);
  const refusal = refusalOfName(name);
  if (refusal) throw new Error(refusal);
  // Blanks at both ends don't count: 19 characters are refused, 20 pass.
  if (content.trim().length < 20) throw new Error('技能内容过短，请补充完整的指令内容');
  // The header has to open the text, so blank lines before it are cut before the split.
  const text = content.trimStart();
  if (!splitSkillText(text).header) throw new Error(HEADER_MISSING);
  return { name, content: text };
}
