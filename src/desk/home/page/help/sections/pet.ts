/*
 * Builds the help text on the companion. Prices, caps, colours, foods and stamps are read from the
 * modules that define them when this one loads, so the help follows a change there. Other figures
 * stand in the text as words, such as the three days of decline, the 12 characters of a name or
 * the six steps of the bond, and have to be changed here by hand.
 */
import { ECONOMY } from '../../../../../companion/gacha/shared/coins';
import { LIMITED_CHANCE, LIMITED_COLORS, STANDARD_COLORS } from '../../../../../companion/gacha/shared/draw';
import { FOODS, INTERACTION_RULES, NEED_LABELS } from '../../../../../companion/pet/shared/care';
import { MAX_PET_LEVEL, STAGES } from '../../../../../companion/pet/shared/growth';
import { STAMP_DEFS } from '../../../../../companion/pet/shared/stamps';
import { type HelpSection, table } from '../section';

/**
 * The constant assertion keeps feed, pet and play as literal types; as plain strings they could
 * not index the rules.
 */
const care = (
  [
    ['喂点心', 'feed', '变饱，心情也会好一点'],
    ['抚摸', 'pet', '心情变好'],
    ['玩耍', 'play', '很开心，但会累、会饿'],
  ] as const
).map(([name, type, effect]) => {
  const { dailyCap, cooldownMs, intimacy } = INTERACTION_RULES[type];
  // Five cells, in the order of the head in the text below. A cooldown of 60000 ms reads 60 秒.
  return [name, effect, `${dailyCap} 次`, `${cooldownMs / 1000} 秒`, `+${intimacy}`];
});

/**
 * Counts taken from a list, such as the number of foods, stay right by themselves. The word 四个阶段
 * does not: it has to agree with the length of STAGES, whose names stand before it. A chance of
 * 0.05 is printed as 5%.
 */
export const pet: HelpSection = {
  title: 'Pet 养成',
  text: `## Pet 养成

顶部的「Pet」是Lorwen住的地方。你忙的时候它自己待着，你来了它会抬头看你。

### 这一页有什么

中间是舞台，一边是命运扭蛋机，一边是它的状态：等级、羁绊、你的五维、成长史，还有换装的入口。它的眼睛会跟着鼠标走，过一会儿就换一句话说。

### 每天陪陪它

${table(['做什么', '它会怎样', '每天', '间隔', '羁绊'], care)}

点心碟里有 ${FOODS.length} 种吃的：${FOODS.map(({ icon, name }) => icon + name).join('、')}。同一种一天最多吃三次。

### 状态

${Object.values(NEED_LABELS).join('、')}三条状态每天会降一点。你离开再久，也最多只算三天，不会饿坏它。打开「悠闲模式」，就只降一半。

### 等级和羁绊

- 它的等级来自你的五维成长，你往前走，它就跟着长，最高 ${MAX_PET_LEVEL} 级
- 一路会经过${STAGES.map(({ name }) => `「${name}」`).join('')}四个阶段
- 羁绊靠相处慢慢攒：初识、熟悉、亲近、默契、深厚、羁绊

### 硬币

${table(
  ['怎么得到', '硬币'],
  [
    ['专注完一颗番茄', ECONOMY.REWARD_POMODORO],
    ['升级', ECONOMY.REWARD_LEVELUP],
    ['写一篇日记', ECONOMY.REWARD_DIARY],
    ['喂点心', ECONOMY.REWARD_FEED],
    ['抚摸、玩耍', ECONOMY.REWARD_INTERACT],
    ['记下当天的身体数据', ECONOMY.REWARD_EXERCISE],
    ['记一笔账', ECONOMY.REWARD_TXN],
    ['当天第一次完成任务或写日记', `${ECONOMY.REWARD_STREAK} 起，连着来会更多`],
  ],
)}

一天最多得 ${ECONOMY.DAILY_CAP} 枚。第一次见面，它会送你 ${ECONOMY.MIGRATION_BONUS} 枚。

### 命运扭蛋

${ECONOMY.DRAW_COST} 枚硬币抽一次，会得到一张新的形象配方：身体、眼睛、嘴巴、装饰和颜色。

- 平常的颜色有 ${STANDARD_COLORS.length} 种，限定色是${LIMITED_COLORS.map(({ n }) => `「${n}」`).join('和')}，各有 ${LIMITED_CHANCE * 100}% 的机会
- 眼睛、嘴巴和身体正好是一套，就是「天生一对」
- 抽完由你决定：「就它了！」「再抽一次」，或者「不要了」
- 换上新的，又想原来那只了？去打扮间点「换回上一只」

### 图鉴和印章

抽到过的零件会点亮图鉴。还有 ${STAMP_DEFS.length} 枚小印章：

${table(
  ['印章', '怎么得到'],
  STAMP_DEFS.map(({ name, desc }) => [name, desc]),
)}

### 饲养手册

- 给它起个名字，最多 12 个字
- 去打扮间微调五官和装饰的位置，装饰可以不戴、戴抽到的，或者换成翅膀；摆乱了就「全部归零」
- 回看配方卡，查硬币是怎么来、怎么花的
- 决定它多久说一句话、怎么称呼你，桌面浮标要不要举牌提醒

每天晚上，它会写一篇自己的观察日记，在「记录 → 宠物日记」里。`,
};
