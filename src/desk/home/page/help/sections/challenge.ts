/*
 * Builds the help text on challenges and stamps from their definitions when the module loads. One
 * paragraph is made for each challenge, and the stamp tables are cut out of a single list by scope
 * or by the beginning of the id. A stamp that meets none of these conditions appears in no table.
 */
import {
  ACHIEVEMENT_DEFS,
  type AchievementDefinition,
  conditionOf,
} from '../../../../../life/growth/shared/achievement-definitions';
import { CHALLENGE_DEFS } from '../../../../../life/growth/shared/challenge-definitions';
import { type HelpSection, shortcuts, table } from '../section';

/**
 * Rows keep the order of the definitions.
 */
const stamps = (isOne: (definition: AchievementDefinition) => boolean): string =>
  table(
    ['印章', '怎么得到'],
    ACHIEVEMENT_DEFS.filter(isOne).map((definition) => [definition.name, conditionOf(definition)]),
  );
/**
 * The description runs straight into the sentence about the daily tasks, so it has to bring its
 * own closing punctuation.
 */
const challenges = Object.values(CHALLENGE_DEFS).map(
  ({ name, description, items }) =>
    `**${name}**：${description}每天的任务是${items.map((item) => `「${item.name}」`).join('')}。`,
);

export const challenge: HelpSection = {
  title: '挑战与成就',
  text: `## 挑战与成就

跟自己约好一段日子，每天做到几件小事。

### 挑战

${challenges.join('\n\n')}

- 点「开始挑战」，从今天算起
- 每天打勾只在当天有效，过了零点就不能再改
- 最后一天过完，挑战就结束了，做到了多少天会留在那里
- 想从头来过可以重置，以前的记录会先进回收站，得到的印章还是你的

### 印章

印章都收在「成就印章册」里。喜欢哪一枚就戴上，第一枚会显示在首页的名字旁边。

#### 挑战

${stamps(({ scope }) => scope === 'per-definition')}

#### 人生养成

${stamps(({ id }) => id.startsWith('ls-'))}

#### 学习

${stamps(({ id }) => id.startsWith('learning-'))}

#### 特别

「探索者」送给内测时就来了的人。

### 让Lorwen帮你打勾

「设置 → 数据与安全 → 数据访问权限」里的「挑战与成就」开着时，就能在聊天里说「我今天 8 点前起床了」。它会先给你一张确认卡，你点了才算数。

${shortcuts({ 'Ctrl+N': '跳到今天还没打勾的第一项' })}`,
};
