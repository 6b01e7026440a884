import { readNumber } from '../../../../base/data/shared/numbers';
import { modules } from '../../../../shell/modules/page/modules';
import type { StudyGoal } from '../../../../shell/store/shared/records';
import type { ChatAction } from '../../shared/actions';
import { keywordOf, Refusal, textOf, trimmedText } from '../../shared/fields';
import { found, meantBy } from '../../shared/matching';
import type { ActionKind } from './kind';

const WHAT = '这个学习目标';

const allGoals = (): StudyGoal[] => modules.getGoals?.() ?? [];

/** Models also name a goal by a longer text, such as "读《三体》第一部" for "三体". */
function goalToUpdate(action: ChatAction): StudyGoal {
  const keyword = keywordOf(action, 'title');
  return found(
    allGoals().filter(({ title }) => title && (title.includes(keyword) || keyword.includes(title))),
    WHAT,
  )[0]!;
}

function goalToDelete(action: ChatAction): StudyGoal {
  const goals = found(
    meantBy(action, 'title', allGoals(), ({ title }) => title),
    WHAT,
  );
  return goals.find(({ title }) => title === trimmedText(action.title)) ?? goals[0]!;
}

export const studyKinds = {
  add_goal: {
    label: '新建学习目标',
    fields: 'title、total（数字）、unit、category（"编程"、"语言"、"运动"、"阅读"、"音乐"、"其他"）',
    plan(action) {
      const title = trimmedText(action.title);
      const unit = trimmedText(action.unit) || '次';
      const category = textOf(action.category || '其他');
      const total = readNumber(action.total || 100, [unit]);
      if (!title) throw new Refusal('没说目标叫什么');
      if (total === null || total <= 0) throw new Refusal('总量看不懂');
      return {
        line: `${title}（目标 ${total} ${unit}，分类：${category}）`,
        act() {
          if (!modules.addGoal?.(title, total, unit, category)) throw new Refusal('目标没有加上');
        },
      };
    },
  },
  update_study: {
    label: '学习进度',
    fields: 'title（已有目标的关键词）、delta（这次增加多少，数字）、unit',
    plan(action) {
      const { id, title, completed, total, unit } = goalToUpdate(action);
      const step = readNumber(action.delta, [unit]);
      if (step === null) throw new Refusal('没说进度是多少');
      const after = Math.min(completed + step, total);
      if (after < 0) throw new Refusal('进度不能小于 0');
      return {
        line: `${title} 进度 ${step < 0 ? '' : '+'}${step}${unit}`,
        details: [`${completed} → ${after}，共 ${total} ${unit}`],
        act() {
          if (!modules.updateGoalProgress?.(id, after)) throw new Refusal('进度没有记上');
        },
      };
    },
  },
  delete_goal: {
    label: '删除学习目标',
    fields: 'id（优先）或 title（至少 2 个字，最好写完整的标题）',
    plan(action) {
      const { id, title } = goalToDelete(action);
      return {
        line: title,
        act() {
          if (!modules.deleteGoal?.(id)) throw new Refusal('目标没有删掉');
        },
      };
    },
  },
} satisfies Record<string, ActionKind>;
