/*
 * Draws the growth page from stored data: the user's card, the five attributes, the profile, the
 * milestones and the latest behaviours. `render` gathers the data and hands one template to
 * `draw`; the smaller functions each return a part of it, and some read the engine themselves.
 * Nothing here listens to the store, so a change shows after the next call of `render`. The
 * profile comes from `shownPerson`, while age and gender come from the stored user.
 */
import { html, type TemplateResult } from 'lit-html';
import { localDateStr } from '../../../base/data/shared/dates';
import { dayText } from '../../../base/data/shared/day-names';
import { asText, compareText } from '../../../base/data/shared/text';
import { storedUser } from '../../../shell/settings/page/profile';
import { Store } from '../../../shell/store/page/store';
import type { GrowthProfile, LifeSimMilestone, UserData } from '../../../shell/store/shared/records';
import { ageOn } from '../../calendar/shared/birthday';
import { ATTR_META, ATTRS, expForNextLevel, getLevelTitle } from '../shared/attributes';
import { newestBehaviours } from '../shared/behaviour-groups';
import { trendOf } from '../shared/growth-stages';
import { getConsecutiveActiveDays, getGrowthForce, getMilestones, getRecentEvents, getStats } from './growth-engine';
import { draw, percent, placeOf, recentLogs } from './growth-views';
import { shownPerson } from './person';
import { openProfileEditor } from './profile-editor';

const SHOWN_LOGS = 5;
/**
 * Steps still ahead, nearest first. They are fixed texts and don't depend on what the user has
 * reached.
 */
const AHEAD = [
  { title: '再进一步', hint: '继续记录成长' },
  { title: '下一个等级', hint: '提升任意属性' },
  { title: '坚持 7 天', hint: '连续活跃' },
];

/** The user as a character: who they are, what has grown, and what they did lately. */
export function render(place: string | HTMLElement = 'welcome-section'): void {
  const container = placeOf(place);
  if (!container) return;
  // Without an argument the engine gives the last week, so older behaviours don't appear here even
  // when fewer than five are found.
  const recent = newestBehaviours(getRecentEvents(), SHOWN_LOGS, new Date());
  const page = html`<header class="page-head">
      <h1>人生养成</h1>
      <button id="ls-edit-profile-btn" class="btn" type="button" @click=${openProfileEditor}>
        编辑资料
      </button>
    </header>
    <div class="ls-page">
      ${characterCard()}${attributeCard()}${infoCards(shownPerson())}
      ${card('成长里程碑', milestones(getMilestones()))}${card('最近成长日志', recentLogs(recent))}
    </div>`;
  draw(page, container);
}

function card(title: string, content: unknown): TemplateResult {
  return html`<section class="card">
    <h2 class="card-title">${title}</h2>
    ${content}
  </section>`;
}

function characterCard(): TemplateResult {
  // Read once, so the figure and the trend belong to the same moment. The trend gets the unrounded
  // force.
  const force = getGrowthForce();
  return html`<section class="card ls-character">
    <span class="ls-avatar" aria-hidden="true">🐾</span>
    <div>
      <h2 class="card-title grow">${Store.load('userName', '').trim() || '朋友'}</h2>
      <p class="card-note">${personLine(storedUser())}</p>
    </div>
    <div class="stat">
      <span class="stat-value">${Math.round(force)}<small>${trendOf(force)}</small></span>
      <span class="stat-label">成长力</span>
    </div>
    <p class="page-note">连续活跃 ${getConsecutiveActiveDays()} 天</p>
  </section>`;
}

function personLine({ bazi, birthYear, birthday }: UserData): string {
  const gender = bazi && { male: '男', female: '女' }[bazi.gender];
  const birthDate = asText(bazi?.birthDate);
  // A full birth date wins over the separate fields: `1990-05-12` gives the year `1990` and the
  // rest `05`, `12`, which are joined again to `05-12`. Otherwise `birthday` is the single rest
  // and passes through as it is.
  const [year, ...day] = birthDate ? birthDate.split('-') : [birthYear, birthday];
  const age = ageOn(new Date(), year, day.join('-'));
  // An age of 0 or NaN fails the comparison and is left out, like a missing gender. With neither,
  // a dash stands in.
  return [gender, age > 0 && `${age} 岁`].filter(Boolean).join(' · ') || '—';
}

function attributeCard(): TemplateResult {
  const stats = getStats();
  const rows = ATTRS.map((attr) => {
    const { label, color, icon } = ATTR_META[attr];
    const { level, exp } = stats[attr];
    // Points within the current level, not in total: 6 of 10 fill 60%. The bar and the text share
    // the rounded number.
    const filled = percent(exp, expForNextLevel(level));
    return html`<li style="--attr: ${color}">
      <span class="ls-attr-icon" aria-hidden="true">${icon}</span>
      <span>${label}</span>
      <span class="ls-attr-level">Lv.${level}<small>${getLevelTitle(level)}</small></span>
      <span class="progress"><span class="progress-fill" style="width: ${filled}%"></span></span>
      <span class="count">${filled}%</span>
    </li>`;
  });
  return card('五维成长', html`<ul class="ls-attrs">${rows}</ul>`);
}

function infoCards({ learning, identity, goal, health }: GrowthProfile): TemplateResult {
  const { height, weight, bmi } = health;
  // Empty, null or 0 measures drop out one by one; the fallback text shows when none is left.
  const body = [height && `身高 ${height}cm`, weight && `体重 ${weight}kg`, bmi && `BMI ${bmi}`].filter(Boolean);
  return html`<div class="ls-infos">
    ${card('正在学', html`<p>${learning || '还没有记录学习内容'}</p>`)}
    ${card('我是谁', html`<p>${identity || '还没有设定身份'}</p>${goal ? html`<p>目标：${goal}</p>` : ''}`)}
    ${card('身体数据', html`<p>${body.join(' ') || '暂无数据'}</p>`)}
  </div>`;
}

function milestones(unlocked: LifeSimMilestone[]): TemplateResult {
  if (unlocked.length === 0) return html`<p class="life-sim-empty">完成成长行为，解锁你的第一个里程碑</p>`;
  // Sorts a copy, since the array may be the one the store holds. Milestones found in one check
  // share their time; the stable sort followed by the reversal puts the later stored of them
  // first.
  const reached = [...unlocked].sort((a, b) => compareText(a.unlockedAt, b.unlockedAt)).reverse();
  const nodes = reached.map(({ title, description, unlockedAt }, place) => {
    // `unlockedAt` is written in UTC. Going through a Date gives the user's own day, which can
    // differ around midnight.
    const date = dayText(localDateStr(new Date(unlockedAt)));
    return html`<li class=${place === 0 ? 'newest' : ''} title="${description} · ${date}">
      <strong>${title}</strong><small>${date}</small>
    </li>`;
  });
  const ahead = AHEAD.map(({ title, hint }) => html`<li class="ahead" title=${hint}><strong>${title}</strong></li>`);
  // The list runs from the farthest step ahead down to the oldest milestone. `reverse` works in
  // place, but on the fresh array from `map`, so `AHEAD` keeps its order.
  return html`<ol class="ls-milestones">${ahead.reverse()}${nodes}</ol>`;
}
