/*
 * Builds the help text on the five attributes, with tables for what they mean and what each action
 * earns. The second table is computed from the action rules, one row for each, so it follows them
 * by itself. The formula, the levels and the stages are written out as text and need changing by
 * hand.
 */
import { ACTION_RULES, type ActionType } from '../../../../../life/growth/shared/action-rules';
import { ATTR_META, ATTRS } from '../../../../../life/growth/shared/attributes';
import { sourceLabel } from '../../../../../life/growth/shared/behaviour-groups';
import type { Attr } from '../../../../../shell/store/shared/records';
import { type HelpSection, table } from '../section';

/**
 * Typed by attribute, so a new attribute does not compile until it has a line here.
 */
const SOURCES: Readonly<Record<Attr, string>> = {
  strength: '行动的力气：运动、挑战、记录身体',
  wisdom: '学到的东西：学习、日记、反省',
  experience: '经过的事情：日记、任务、挑战',
  wealth: '对钱的掌握：记账、守住预算',
  composure: '心里的安稳：签到心情、反省、有规律的生活',
};

/**
 * One row of the table on gains; its four cells have to match the head given where it is called.
 */
function gains(type: ActionType): (string | number)[] {
  const { attrs, dailyCap, bonus } = ACTION_RULES[type];
  const gained = Object.entries(attrs).map(([attr, value]) => `${ATTR_META[attr as Attr].label} +${value}`);
  // The two kinds of bonus are told apart by their fields: one with a chance reads 有时, one with a
  // threshold of 200 reads 写满 200 字.
  const chance = bonus && ('chance' in bonus ? `有时` : `写满 ${bonus.threshold} 字`);
  const extra = bonus ? `${chance}再得${ATTR_META[bonus.attr].label} +${bonus.value}（${bonus.reason}）` : '';
  // A cap above 100 is printed as 1 次; a cap of 3 is printed as 3 次.
  return [sourceLabel(type), gained.join('、'), dailyCap > 100 ? '1 次' : `${dailyCap} 次`, extra];
}

export const lifesim: HelpSection = {
  title: '人生养成',
  text: `## 人生养成

你在这里做的每件小事，都会变成自己的成长。什么都不用另外填，照常过日子就行。

### 五维

${table(
  ['属性', '说的是什么'],
  ATTRS.map((attr) => [ATTR_META[attr].label, SOURCES[attr]]),
)}

### 怎么获得经验

${table(['做了什么', '得到', '每天最多', '额外'], (Object.keys(ACTION_RULES) as ActionType[]).map(gains))}

把做过的事撤回，得到的经验也会跟着收回，但不会掉级。

### 等级

每项属性从 1 级到 30 级。从某一级升到下一级，需要「等级 × 10」点经验：第 1 级要 10 点，第 20 级要 200 点。

### 成长力

首页左边的圆环是成长力，说的是最近七天的状态：

\`\`\`
成长力 = 50 + 五维进度 × 100 + 连续活跃天数 × 2 + 做了几类事 × 3 − 空闲扣除
\`\`\`

- **五维进度**：七天里得到的经验，占升一级所需的多少，取五项的平均
- **连续活跃天数**：最多算 10 天
- **做了几类事**：最多算 5 类
- **空闲扣除**：空一天扣 5，两天扣 10，三天以上扣 15

${table(
  ['成长力', '阶段'],
  [
    ['50 以下', '蓄势待发'],
    ['50 起', '成长萌芽'],
    ['70 起', '渐入佳境'],
    ['90 起', '稳步前行'],
    ['110 起', '蜕变之路'],
    ['130 起', '引领成长'],
  ],
)}

### 里程碑

第一次写日记、第一次升到 10 级、累计签到 100 天……这些时刻会记在「挑战」页下面的成长档案里。

### 以前的记录也算

第一次用到人生养成时，早先的日记、任务、目标、挑战和账单会折算成起步的经验，只折算这一次。`,
};
