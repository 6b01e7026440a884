/*
 * Animates the weather view once its markup is in place. The needle is put at its reading first,
 * which is also the final state if no motion is wanted; otherwise it goes back to 180 degrees and
 * one sequence plays the entrance and then the endless loops. The turn lives in one shared object,
 * so an earlier animation has to be killed before the next begins, as `draw` does.
 */
import type { Reading } from '../../../../shell/store/shared/records';
import { Motion } from '../../../../shell/ui/page/motion/motion';
import type { MotionStep } from '../../../../shell/ui/page/motion/play';
import { pointAt, turnOf } from '../../shared/gauge';

/** Only the pace: the steps below are in slower seconds. */
const SPEED = 2.2;
/** Degrees to which the needle sways beyond its reading. */
const SWAY = 0.7;
/** From which each picture is drawn. */
const needle = { turn: 180 };

/** Turns the needle; icon and glow follow it by translation alone, which costs no layout. */
function placeSun(view: HTMLElement, turn: number): void {
  // `translate` is a property apart from `transform`, so moving the icon's holder leaves the
  // scaling and turning of its children alone.
  const { x, y } = pointAt(turn);
  view.querySelector('#wx-needle')!.setAttribute('transform', `rotate(${turn} 84 86)`);
  view.querySelector<HTMLElement>('#wx-sun')!.style.translate = `${x}px ${y}px`;
}

/** Plays the view's entrance, and what moves in it for as long as it is shown. Without hours it stands still. */
export function animateWeatherDetail(view: HTMLElement, temp: Reading): { kill(): void } {
  const turn = turnOf(temp);
  placeSun(view, turn);
  // `.wx-line` exists only if the hours gave a curve.
  if (Motion.reduce || !view.querySelector('.wx-line')) return { kill: () => {} };
  // Back to the start of the sweep, so that the reading isn't seen before the needle gets there.
  placeSun(view, 180);
  // At a speed of 2.2 a step of 1.1 takes half a real second.
  return Motion.play([...entrance(view, temp, turn), ...loops(view, turn)], { speed: SPEED });
}

type Move = Pick<MotionStep, 'from' | 'to'>;

/**
 * For paths with `pathLength="1"`: one dash as long as the path, shifted by 1, is out of sight,
 * and at 0 it covers the whole. Clearing the styles afterwards hands the path back to the
 * stylesheet.
 */
const drawn: Move = {
  from: { strokeDasharray: '1 1', strokeDashoffset: 1 },
  to: { strokeDashoffset: 0, clearProps: 'all' },
};
const risen = (y: number): Move => ({
  from: { y, opacity: 0 },
  to: { y: 0, opacity: 1, clearProps: 'all' },
});
const slidIn: Move = {
  from: { x: -12, opacity: 0 },
  to: { x: 0, opacity: 1, clearProps: 'all' },
};
const fadedIn: Move = { from: { opacity: 0 }, to: { opacity: 1, clearProps: 'all' } };
/**
 * Nothing is cleared at the end: the loop of `#wx-eg` goes on from scale 1 and opacity 1.
 */
const grown: Move = { from: { scale: 0, opacity: 0 }, to: { scale: 1, opacity: 1 } };
const spunIn: Move = { from: { scale: 0, rotation: -40, opacity: 0 }, to: { scale: 1, rotation: 0, opacity: 1 } };
const tiltedUp: Move = {
  from: { y: 18, opacity: 0, scale: 0.94, rotationX: -12, transformPerspective: 600 },
  to: { y: 0, opacity: 1, scale: 1, rotationX: 0, clearProps: 'all' },
};
/**
 * Clears only what it set itself. The bars have their width or range as inline style from the
 * template, and `all` would wipe that out with the rest.
 */
const grownFromLeft: Move = {
  from: { scaleX: 0, transformOrigin: 'left' },
  to: { scaleX: 1, clearProps: 'transform,transformOrigin' },
};

function entrance(view: HTMLElement, temp: Reading, turn: number): MotionStep[] {
  const all = (selector: string): NodeListOf<HTMLElement> => view.querySelectorAll(selector);
  const number = view.querySelector('#wx-ctnum')!;
  // A plain object is counted up and each step written as a whole number: for 18 degrees, 9 stands
  // there halfway. Without a reading the text stays `--`. Writing `textContent` removes the nodes
  // lit keeps in the span, which is why `draw` empties the part before it renders again.
  const counted = { value: 0 };
  const count = (): void => {
    number.textContent = temp === '--' ? temp : String(Math.round(counted.value));
  };
  const counting = { to: { value: temp === '--' ? 0 : temp }, onUpdate: count };
  // The start is given because `needle` still holds the turn of the last showing.
  const turned = { from: { turn: 180 }, to: { turn }, onUpdate: () => placeSun(view, needle.turn) };
  // A negative `at` starts a step that long before the end of those ahead, `<` together with the
  // one before, and none at all after everything so far. The head ends at 0.5, so the kicker runs
  // from 0.3 to 0.7 and the arc starts at 0.6. Changing one duration therefore shifts what
  // follows.
  return [
    { target: all('#weather-head'), ...fadedIn, duration: 0.5, ease: 'power3.out', at: 0 },
    { target: all('.wx-kicker'), ...slidIn, duration: 0.4, at: '-=0.2' },
    { target: all('.wx-value'), ...drawn, duration: 1.1, ease: 'power3.inOut', at: '-=0.1' },
    { target: all('.wx-tick'), ...fadedIn, duration: 0.3, stagger: 0.08, ease: 'power2.out', at: '-=1' },
    { target: needle, ...turned, duration: 1.2, ease: 'back.out(1.3)', at: '-=1.1' },
    { target: counted, ...counting, duration: 1.1, ease: 'power2.out', at: '-=1.1' },
    { target: all('#wx-emoji'), ...spunIn, duration: 0.6, ease: 'back.out(1.8)', at: '-=0.8' },
    { target: all('#wx-eg'), ...grown, duration: 0.6, ease: 'back.out(1.6)', at: '<' },
    { target: all('.wx-meta > *'), ...risen(6), duration: 0.4, stagger: 0.08, ease: 'power3.out', at: '-=0.7' },
    { target: all('.wx-card'), ...tiltedUp, duration: 0.5, stagger: 0.04, ease: 'back.out(1.2)', at: '-=0.4' },
    { target: all('.wx-bar > i'), ...grownFromLeft, duration: 0.7, stagger: 0.04, ease: 'power3.out', at: '-=0.4' },
    { target: all('.wx-heading'), ...slidIn, duration: 0.4, stagger: 0.08, ease: 'power3.out', at: '-=0.6' },
    { target: all('.wx-line'), ...drawn, duration: 1, ease: 'power3.inOut', at: '-=0.5' },
    { target: all('.wx-area'), ...fadedIn, duration: 0.6, ease: 'power2.out', at: '-=0.5' },
    { target: all('.wx-dot'), ...fadedIn, duration: 0.3, stagger: 0.03, ease: 'power2.out', at: '-=0.4' },
    { target: all('.wx-hour'), ...risen(12), duration: 0.35, stagger: 0.025, ease: 'power3.out', at: '-=0.5' },
    { target: all('.wx-range > i'), ...grownFromLeft, duration: 0.7, stagger: 0.06, ease: 'power3.out' },
    { target: all('.wx-day'), ...slidIn, duration: 0.4, stagger: 0.05, ease: 'power3.out', at: '-=0.9' },
  ];
}

/** In real seconds. The needle comes first: it waits for the end of the entrance. */
function loops(view: HTMLElement, turn: number): MotionStep[] {
  // Durations are multiplied by `SPEED` to cancel the faster pace: 1.6 becomes 3.52, which played
  // at 2.2 lasts 1.6 seconds again. The start of 1.7 isn't multiplied.
  const breath = { forever: true, ease: 'sine.inOut' } as const;
  const find = (selector: string): Element => view.querySelector(selector)!;
  const sway = { to: { turn: turn + SWAY }, onUpdate: () => placeSun(view, needle.turn) };
  // Were an endless step put ahead of the needle's, the end that it waits for would never come.
  return [
    { target: needle, ...sway, duration: 1.6 * SPEED, ...breath },
    { target: find('.wx-led'), to: { opacity: 0.4 }, duration: SPEED, ...breath, at: 0 },
    { target: find('#wx-eg'), to: { scale: 1.35, opacity: 0.35 }, duration: 2 * SPEED, ...breath, at: 1.7 },
  ];
}
