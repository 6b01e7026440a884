/*
 * Supplies the opening screen of the guide and its entrance. The view takes its two actions from
 * the caller, and playIntro expects the element that this view rendered, since it finds the glow,
 * heading, slogan, tiles and buttons by their classes. All movements go to the given scene in one
 * call, so stopping the scene ends them, including the endless one.
 */
import { html, type TemplateResult } from 'lit-html';
import { part } from './guide-page';
import type { Scene } from './scene';

const TILES = [
  ['工作区', '打理项目文件'],
  ['技能库', '内置的，也能自己添'],
  ['记忆', '越用越懂你'],
  ['全模块', '记账日历任务'],
] as const;

export const introView = (begin: () => void, skip: () => void): TemplateResult => html`<section class="guide-intro">
  <div class="guide-glow"></div>
  <h1>Lorwen</h1>
  <p class="guide-slogan">为了更好的成长</p>
  <div class="guide-intro-tiles">
    ${TILES.map(([name, text]) => html`<div><strong>${name}</strong>${text}</div>`)}
  </div>
  <div class="guide-buttons">
    <button class="btn btn-primary guide-begin" type="button" @click=${begin}>开始了解</button>
    <button class="btn btn-quiet" type="button" @click=${skip}>跳过</button>
  </div>
  <button class="btn btn-quiet guide-skip" type="button" @click=${skip}>跳过</button>
</section>`;

export function playIntro(intro: HTMLElement, scene: Scene): void {
  const tiles = [...part(intro, '.guide-intro-tiles').children];
  const rise = (y: number) => ({ from: { y, opacity: 0 }, to: { y: 0, opacity: 1 } });
  // The times fit together: the four tiles start at 1.7 s, each 0.12 s later, so the last begins
  // at 2.06 and rests at 2.66. Their endless floating also moves y, so it waits until 3.06, when
  // the buttons have arrived too.
  scene.play(
    { target: part(intro, '.guide-glow'), from: { opacity: 0 }, to: { opacity: 1 }, duration: 1.5, at: 0 },
    {
      target: part(intro, 'h1'),
      duration: 1.2,
      ease: 'power3.out',
      at: 0.5,
      from: { y: 40, opacity: 0, filter: 'blur(8px)' },
      to: { y: 0, opacity: 1, filter: 'blur(0px)' },
    },
    { target: part(intro, '.guide-slogan'), from: { opacity: 0 }, to: { opacity: 1 }, duration: 0.8, at: 1.1 },
    { target: tiles, ...rise(30), duration: 0.6, stagger: 0.12, ease: 'back.out(1.7)', at: 1.7 },
    { target: part(intro, '.guide-buttons'), ...rise(20), duration: 0.6, at: 2.46 },
    { target: tiles, to: { y: -6 }, duration: 1.2, stagger: 0.2, ease: 'sine.inOut', at: 3.06, forever: true },
  );
}
