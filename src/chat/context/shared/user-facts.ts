/*
 * Turns what the user entered in the settings into labelled lines for the model. userFactLines and
 * userRuleLines pair each label with a value, and labelled drops the pairs whose value is empty,
 * so a helper that finds nothing usable gives "" or undefined instead of a placeholder. With
 * nothing filled in, both lists are empty.
 */
import { ownValue } from '../../../base/data/shared/objects';
import { cutText, trimmed } from '../../../base/data/shared/text';
import type { UserData } from '../../../shell/store/shared/records';
import type { ReadStore } from './user-records';

const MAX_INTRODUCTION = 300; // characters

const CHRONOTYPES = {
  early: '早起鸟（早睡早起，清晨状态最好，晚上别拉着聊太晚）',
  night: '夜猫子（深夜活跃，深夜聊天很正常）',
  flexible: '不固定（作息看心情，别按常规作息猜）',
};
const COMFORT_STYLES = {
  reason: '先共情安抚，再冷静分析问题、给出建议',
  listen: '安静倾听和陪伴，不要讲道理、不要给建议，除非用户主动要',
  cheer: '用轻松逗趣的方式转移注意力，先让心情好起来',
  solve: '直接聚焦解决方案，给出可执行的步骤',
};

/** Each line only when its value is there. */
function labelled(lines: readonly (readonly [label: string, value: string | undefined])[]): string[] {
  return lines.filter(([, value]) => value).map(([label, value]) => `${label}：${value}`);
}

/** What the user told about themselves in the settings. */
export function userFactLines(user: UserData, read: ReadStore): string[] {
  return labelled([
    ['称呼', trimmed(read('userName'))],
    ['MBTI', trimmed(user.mbti)],
    ['职业', trimmed(user.occupation)],
    ['简介', cutText(trimmed(read('userProfile')), MAX_INTRODUCTION, '……')],
    ['生日', birthdayText(user.birthday)],
    ['作息', ownValue(CHRONOTYPES, user.chronotype)],
  ]);
}

/** How the user wants to be treated. */
export function userRuleLines(user: UserData): string[] {
  return labelled([
    ['情绪低落时', ownValue(COMFORT_STYLES, user.comfortStyle)],
    ['雷区话题（不要主动提起；用户自己提起时温和跟随，不说教）', trimmed(user.avoidTopics)],
  ]);
}

export function birthdayText(birthday: unknown): string {
  // "3-07" gives the numbers 3 and 7, and so "3月7日". Text of another form leaves both undefined,
  // and a zero fails the check below as well, so either way the result is "" and labelled leaves
  // the line out.
  const [, month, day] = (/^(\d{1,2})-(\d{1,2})$/.exec(trimmed(birthday)) ?? []).map(Number);
  return month && day && month <= 12 && day <= 31 ? `${month}月${day}日` : '';
}

export function isUserBirthday(user: UserData, now: Date): boolean {
  return user.birthday === `${now.getMonth() + 1}-${now.getDate()}`;
}
