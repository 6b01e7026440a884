/*
 * Draws a radar chart of five values and two progress bars, and animates them on each visit. All
 * geometry comes from at, which turns an axis and a share of the radius into a point around the
 * centre of the viewBox; the grid, the value shape and the names are built on it. enter finds the
 * drawn elements again in the body and hands them to the scene in one call.
 */
import { html, svg } from 'lit-html';
import { bodyOf, type GuidePage } from './guide-page';
import type { Scene } from './scene';

const AXES = ['力', '智', '阅', '财', '从'];
const VALUES = [0.7, 0.9, 0.6, 0.75, 0.5];
const RADIUS = 40;

/**
 * The quarter turn taken off puts axis 0 at the top, since y grows downwards in SVG. Axis 0 with
 * part 0.7 gives x 0 and y -28. A part above 1 lies outside the grid: the names at 1.2 are 48 from
 * the centre.
 */
const at = (axis: number, part: number): [x: number, y: number] => {
  const angle = (axis / AXES.length) * 2 * Math.PI - Math.PI / 2;
  return [Math.cos(angle) * RADIUS * part, Math.sin(angle) * RADIUS * part];
};
/**
 * Makes the points of a polygon, one "x,y" pair for each axis, such as "0.0,-28.0", with spaces
 * between.
 */
const outline = (part: (axis: number) => number): string =>
  AXES.map((_, axis) =>
    at(axis, part(axis))
      .map((value) => value.toFixed(1))
      .join(),
  ).join(' ');

const barView = (title: string, text: string, percent: number) => html`<div class="card">
  <strong>${title}</strong>${text}
  <div class="progress"><div class="progress-fill" data-percent=${percent}></div></div>
</div>`;

/** Five abilities and two habits grow. */
export function growthPage(show: Scene): GuidePage {
  const body = bodyOf(
    html`<div class="card guide-radar">
        <strong>人生养成器</strong>
        <svg viewBox="-56 -54 112 108" aria-hidden="true">
          ${[1, 0.66, 0.33].map((part) => svg`<polygon class="grid" points=${outline(() => part)} />`)}
          <polygon class="value" pathLength="240" points=${outline((axis) => VALUES[axis]!)} />
          ${AXES.map((name, axis) => {
            const [x, y] = at(axis, 1.2);
            return svg`<text x=${x} y=${y + 3}>${name}</text>`;
          })}
        </svg>
      </div>
      ${barView('身体数据', '体重、睡眠、运动，一点点看见变化', 65)}
      ${barView('挑战与成就', '给自己定个小目标，做到了就有奖章', 40)}
      <div class="card"><strong>每日一省</strong>睡前三个小问题，陪你把今天想清楚</div>`,
    'guide-growth',
  );
  return {
    title: '成长与习惯',
    lead: '每一次记录、每一个坚持下来的日子，都算数。',
    body,
    enter() {
      const bars = [...body.querySelectorAll<HTMLElement>('.progress-fill')];
      // The bars grow to the percent kept in their data attribute. The offset of 240 equals the
      // pathLength of the polygon, one full round, so the real length of the outline never has to
      // be measured.
      show.play(
        ...bars.map((target) => ({
          target,
          at: 0.3,
          duration: 1,
          from: { width: '0%' },
          to: { width: `${target.dataset.percent}%` },
        })),
        {
          target: body.querySelector('.value')!,
          at: 0.5,
          duration: 1.2,
          from: { strokeDashoffset: 240 },
          to: { strokeDashoffset: 0 },
        },
      );
    },
  };
}
