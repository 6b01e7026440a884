import { ownValue } from '../../../../base/data/shared/objects';
import type { DataArea } from '../../../../shell/store/shared/records';
import { guarded } from '../prompt/guarded';
import type { UserRecords } from '../user-records';
import { bodyData, challenge, lifeSim } from './growth';
import { UserMessage } from './message';
import { budget, finance } from './money';
import { achievements, checkIns, memoryBank, moodTrend, userFacts } from './person';
import { diaries, focus, projects, stickyNotes, studyGoals, weather } from './records';
import { overdueInsight, tasks } from './tasks';

interface Section {
  /** Only when the user lets the AI read this. */
  area?: DataArea;
  /** Only when the message is about it. */
  when?: (message: UserMessage) => boolean;
  /** "": nothing to tell. */
  build: (records: UserRecords, message: UserMessage) => string;
}

const orSmallTalk =
  (topic: 'diary' | 'tasks' | 'study') =>
  (message: UserMessage): boolean =>
    message.isAbout(topic) || message.isSmallTalk;
const lowOrSmallTalk = (message: UserMessage): boolean => message.isLow || message.isSmallTalk;
const onFinance = (message: UserMessage): boolean => message.isAbout('finance');

/** The prompt's rules name the 【】 headings of these sections: both change together. */
const SECTIONS: readonly Section[] = [
  { build: userFacts },
  { build: memoryBank },
  { when: lowOrSmallTalk, build: moodTrend },
  { build: checkIns },
  { area: 'challenge', build: challenge },
  { area: 'exercise', build: bodyData },
  { area: 'lifesim', when: (message) => message.isAbout('lifeSim'), build: lifeSim },
  { area: 'finance', when: onFinance, build: budget },
  { area: 'diary', when: orSmallTalk('diary'), build: diaries },
  { area: 'tasks', build: tasks },
  { when: lowOrSmallTalk, build: achievements },
  { area: 'finance', when: onFinance, build: finance },
  { area: 'study', when: orSmallTalk('study'), build: studyGoals },
  { area: 'study', when: orSmallTalk('study'), build: focus },
  { area: 'stickynotes', when: (message) => message.isAbout('sticky'), build: stickyNotes },
  { area: 'weather', build: weather },
  { area: 'workspace', when: (message) => message.isAbout('workspace'), build: projects },
  { area: 'tasks', when: orSmallTalk('tasks'), build: overdueInsight },
];

const PAGES = {
  welcome: '首页',
  ai: 'Lorwen',
  calendar: '日历',
  memo: '记录',
  finance: '记账',
  study: '学习规划',
  stickynotes: '便利贴',
  settings: '设置',
  challenge: '挑战',
};

/** What the model gets to know of the user's records for one message. A broken record costs only its own section. */
export function dataDigest(records: UserRecords, messageText: string, route: string): string {
  const message = new UserMessage(messageText, records.now);
  const texts = SECTIONS.filter(({ area, when }) => (!area || records.allows(area)) && (!when || when(message))).map(
    ({ build }) => guarded(() => build(records, message)),
  );
  return [`【当前页面】${ownValue(PAGES, route) ?? route}`, ...texts].filter(Boolean).join('\n');
}
