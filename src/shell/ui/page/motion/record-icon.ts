/*
 * Draws the record into `bgm-record-icon` and moves it between resting and playing. The drawing is
 * made once and kept in the module, together with whether it plays and the timer of its dance.
 * Starting ends the tweens that still settle the bars, lowers the arm and lets a timer write the
 * attributes of bars, ring and halo. Pausing stops that timer before tweens take halo and bars
 * back to rest, so the two don't write the same attributes against each other. Under reduced
 * motion there is no timer, and the playing state is a still picture.
 */
import { gsap } from 'gsap';
import { roundTo } from '../../../../base/data/shared/numbers';
import { byId, svg } from '../../../../base/dom/page/elements';
import { reducedMotion } from './core';

/** A record on a 28 × 28 grid: bars stand around it like a frozen waveform, and a tone arm leans over it. */
const CENTER = 14;
/**
 * The y at which every bar ends before it is turned into place. It lies 5.4 above the center, just
 * outside the disc's radius of 5.2.
 */
const BAR_FOOT = 8.6;
const BAR_HEIGHT = 5.5;
/**
 * One height for each bar, and so also their number: 32 bars stand 360 / 32 = 11.25 degrees apart.
 */
const RESTING = [
  1.14, 1.42, 0.9, 1.4, 1.18, 1.24, 1.38, 0.98, 1.43, 1.08, 1.32, 1.31, 1.09, 1.43, 0.96, 1.38, 1.23, 1.19, 1.4, 0.92,
  1.42, 1.13, 1.28, 1.35, 1.03, 1.43, 1.02, 1.36, 1.27, 1.14, 1.42, 0.9,
];
const GLOW = 0.4;
const GLOW_SECONDS = 2.3;
const TURN_SECONDS = 16;
/** Each one costs some ms of drawing, for as long as the music plays. */
const PICTURE_MS = 160;
const ARM_LIFTED = -35;
const ARM_DOWN = 7;

interface Drawing {
  halo: SVGElement;
  ring: SVGElement;
  arm: SVGElement;
  bars: SVGElement[];
}

let drawing: Drawing | null = null;
let playing = false;
let dance: ReturnType<typeof setInterval> | undefined;

/**
 * The foot stays put while the height changes: 1.14 gives y 7.46, and both add up to 8.6.
 */
const barOf = (height: number): { height: number; y: number } => ({
  height: roundTo(height, 2),
  y: roundTo(BAR_FOOT - height, 2),
});

function setBar(bar: SVGElement, height: number): void {
  for (const [name, value] of Object.entries(barOf(height))) bar.setAttribute(name, String(value));
}

function draw(): Drawing {
  const halo = svg('circle', { class: 'halo', cx: CENTER, cy: CENTER, r: 14.4, opacity: 0 });
  const bars = RESTING.map((height, index) => {
    const turn = `rotate(${(360 / RESTING.length) * index} ${CENTER} ${CENTER})`;
    return svg('rect', { class: 'eqbar', x: 13.35, width: 1.3, rx: 0.65, ...barOf(height), transform: turn });
  });
  const ring = svg('g', { class: 'eqG' }, ...bars);
  const arm = svg(
    'g',
    { class: 'arm' },
    svg('path', { d: 'M24 4v9.5l-3 3.2' }),
    svg('circle', { cx: 24, cy: 4, r: 1.6 }),
  );
  const disc = svg('circle', { class: 'disc', cx: CENTER, cy: CENTER, r: 5.2 });
  const hole = svg('circle', { class: 'hole', cx: CENTER, cy: CENTER, r: 1.5 });
  byId('bgm-record-icon')!.replaceChildren(svg('svg', { viewBox: '0 0 28 28' }, halo, disc, hole, ring, arm));
  // The arm turns about its own pivot, the small circle at 24, 4, in the coordinates of the
  // drawing.
  gsap.set(arm, { rotation: ARM_LIFTED, svgOrigin: '24 4' });
  return { halo, ring, arm, bars };
}

/** Draws the icon once its place is in the page. */
function init(): Drawing | null {
  // Without the place nothing is remembered, so a later call tries again.
  if (!drawing && byId('bgm-record-icon')) drawing = draw();
  return drawing;
}

function moveArm({ arm }: Drawing, rotation: number): void {
  gsap.to(arm, {
    rotation,
    svgOrigin: '24 4',
    duration: reducedMotion.now ? 0 : 0.9,
    ease: 'back.out(1.7)',
    overwrite: true,
  });
}

/** From 0 to 1 and back, softly. */
const swing = (rounds: number): number => (1 - Math.cos(2 * Math.PI * rounds)) / 2;

/** The bars jump, each at its own pace, while the record turns. Under an open dialog it all rests. */
function startDance({ halo, ring, bars }: Drawing): void {
  const paces = bars.map(() => ({ peak: 0.36 + Math.random() * 0.43, seconds: 0.64 + Math.random() * 0.66 }));
  // Counts the pictures drawn, not the time passed: after a dialog or a hidden window the dance
  // goes on where it stood.
  let seconds = 0;
  const next = (): void => {
    if (document.hidden || document.body.classList.contains('covered')) return;
    seconds += PICTURE_MS / 1000;
    for (const [index, bar] of bars.entries()) {
      const { peak, seconds: pace } = paces[index]!;
      const rest = RESTING[index]!;
      // With a rest of 1.14 and a peak of 0.5, the bar swings between 1.14 and 0.5 × 5.5 = 2.75.
      setBar(bar, rest + (peak * BAR_HEIGHT - rest) * swing(seconds / pace));
    }
    // Each picture turns the ring by 360 × 0.16 / 16 = 3.6 degrees.
    ring.setAttribute('transform', `rotate(${(360 * seconds) / TURN_SECONDS} ${CENTER} ${CENTER})`);
    halo.setAttribute('opacity', String(GLOW * swing(seconds / GLOW_SECONDS)));
  };
  dance = setInterval(next, PICTURE_MS);
}

function play(): void {
  if (playing) return;
  const icon = init();
  if (!icon) return;
  playing = true;
  // A pause shortly before may have left tweens, some still in their delay, that would pull the
  // bars back to rest.
  gsap.killTweensOf([icon.halo, ...icon.bars]);
  moveArm(icon, ARM_DOWN);
  if (!reducedMotion.now) {
    startDance(icon);
    return;
  }
  icon.halo.setAttribute('opacity', String(GLOW));
  // The sine gives uneven heights that are the same every time, from 0.45 × 5.5 = 2.475 up to at
  // most 4.125.
  for (const [index, bar] of icon.bars.entries()) setBar(bar, (0.45 + 0.3 * Math.abs(Math.sin(index))) * BAR_HEIGHT);
}

function pause(): void {
  if (!playing) return;
  playing = false;
  const icon = init();
  if (!icon) return;
  moveArm(icon, ARM_LIFTED);
  clearInterval(dance);
  const still = reducedMotion.now;
  gsap.to(icon.halo, { attr: { opacity: 0 }, duration: still ? 0 : 0.3 });
  for (const [index, bar] of icon.bars.entries()) {
    const settle = still ? { duration: 0 } : { duration: 0.45, delay: Math.random() * 0.25 };
    gsap.to(bar, { attr: barOf(RESTING[index]!), ...settle });
  }
}

/** The music button's icon: the record turns and its bars dance while music plays. */
export const bgmIcon = { init: (): void => void init(), play, pause };
