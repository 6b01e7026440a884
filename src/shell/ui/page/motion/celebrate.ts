/*
 * Plays a short celebration on an overlay whose texts the caller has filled. Starting one cuts off
 * what still runs, then a single timeline brings in the overlay and its parts, sends particles out
 * from the emoji's centre and holds. The end of the hold or a click leads to the exit, which has a
 * timeline of its own and resets the parts when it is over. `current` ties these steps together
 * and stays set until the exit ends.
 */
import { gsap } from 'gsap';
import { el } from '../../../../base/dom/page/elements';
import { clear, dur, E_BACK, E_BACK2, E_IN, E_OUT, reducedMotion, SOFT_IN, SOFT_OUT } from './core';

interface CelebrateOptions {
  type?: 'confetti' | 'bubble' | 'glow';
  colors?: string[];
  count?: number;
  /** Seconds until it closes by itself. */
  hold?: number;
}

const COLORS = ['#F5A623', '#FF6B6B', '#FFD93D'];
const MAX_PARTICLES = 80;
/**
 * Particles remove themselves sooner: at normal speed the slowest bubble is gone after 1.6 + 0.6 =
 * 2.2 s. This is the late sweep for what is left.
 */
const PARTICLES_GONE_MS = 4500;

const { random } = gsap.utils;

interface Celebration {
  overlay: HTMLElement;
  timeline: gsap.core.Timeline;
  parts: HTMLElement[];
  listening: AbortController;
}

let current: Celebration | null = null;

const partOf = (overlay: HTMLElement, name: string): HTMLElement | null =>
  overlay.querySelector(`.checkin-celebrate-${name}`);

function emptyParticles(overlay: HTMLElement): void {
  const layer = partOf(overlay, 'particles');
  if (!layer) return;
  gsap.killTweensOf([...layer.children]);
  layer.replaceChildren();
}

/**
 * Killing a timeline doesn't run its `onComplete`, so an old exit can't set `current` to null once
 * a new run has begun.
 */
function cutOff(overlay: HTMLElement): void {
  current?.timeline.kill();
  current?.listening.abort();
  current = null;
  emptyParticles(overlay);
}

interface Part {
  element: HTMLElement;
  at: number;
  duration: number;
  from: gsap.TweenVars;
  ease: string;
}

/** What the caller has filled: the emoji and the text, and the streak and the quote when they are to be seen. */
function partsOf(overlay: HTMLElement, emoji: HTMLElement, text: HTMLElement): Part[] {
  const parts: Part[] = [
    { element: emoji, at: 0.05, duration: 0.5, from: { scale: 0, rotation: -15 }, ease: E_BACK },
    { element: text, at: 0.22, duration: 0.35, from: { y: 10 }, ease: E_OUT },
  ];
  const streak = partOf(overlay, 'streak');
  const hasStreak = streak?.classList.contains('show') ?? false;
  if (streak && hasStreak)
    parts.push({ element: streak, at: 0.36, duration: 0.3, from: { y: 8, scale: 0.9 }, ease: E_BACK2 });
  const quote = partOf(overlay, 'quote');
  if (quote?.textContent?.trim() && quote.style.display !== 'none')
    parts.push({ element: quote, at: hasStreak ? 0.5 : 0.36, duration: 0.4, from: { y: 8 }, ease: E_OUT });
  return parts;
}

/** The mood check-in's celebration. Fill the overlay's texts first; a click ends it early. */
export function checkinCelebrate(overlay: HTMLElement | null | undefined, options: CelebrateOptions = {}): void {
  if (!overlay) return;
  const emoji = partOf(overlay, 'emoji');
  const text = partOf(overlay, 'text');
  if (!emoji || !text) {
    console.warn('[Motion] checkinCelebrate: emojiEl/textEl 缺失');
    return;
  }
  cutOff(overlay);
  const parts = partsOf(overlay, emoji, text);
  const elements = parts.map(({ element }) => element);
  gsap.killTweensOf([overlay, ...elements]);
  // A finished run leaves the overlay hidden by inline styles, and one cut short leaves parts half
  // moved.
  clear([overlay, ...elements], 'opacity', 'visibility');
  gsap.set(overlay, { transition: 'none' });

  const wanted = Math.min(options.count ?? 24, MAX_PARTICLES);
  // A count of 200 is cut to 80. Under reduced motion the default 24 becomes 8, and the result is
  // at least 4.
  const count = reducedMotion.now ? Math.max(4, Math.floor(wanted / 3)) : wanted;
  const hold = reducedMotion.now ? Math.min(options.hold ?? 2.4, 1.5) : (options.hold ?? 2.4);
  const timeline = gsap.timeline({ onComplete: close });
  timeline.fromTo(overlay, { autoAlpha: 0 }, { autoAlpha: 1, duration: dur(0.25), ease: SOFT_OUT }, 0);
  for (const { element, at, duration, from, ease } of parts) {
    const to = { x: 0, y: 0, scale: 1, rotation: 0, autoAlpha: 1, duration: dur(duration), ease };
    timeline.fromTo(element, { ...from, autoAlpha: 0 }, to, dur(at));
  }
  // The empty tween is appended after the last entrance, so the hold counts from there: with emoji
  // and text alone, 0.22 + 0.35 = 0.57 s, and by default the exit starts at 2.97 s.
  timeline.call(() => spawn(overlay, emoji, { ...options, count }), [], dur(0.12)).to({}, { duration: hold });
  const listening = new AbortController();
  overlay.addEventListener('click', close, { signal: listening.signal });
  current = { overlay, timeline, parts: elements, listening };
}

/**
 * Ends the listening first, so that a second click can't restart the exit. A click within the
 * first 0.12 s also prevents the particles, whose call dies with the timeline.
 */
function close(): void {
  if (!current) return;
  const { overlay, parts, timeline, listening } = current;
  listening.abort();
  timeline.kill();
  const end = (): void => {
    current = null;
    emptyParticles(overlay);
    // The overlay keeps its inline invisibility, so the parts return to their resting styles
    // unseen.
    clear(parts, 'opacity', 'visibility');
  };
  const exit = { y: 6, scale: 0.94, autoAlpha: 0, duration: dur(0.2), stagger: dur(0.02), ease: E_IN };
  current.timeline = gsap
    .timeline({ onComplete: end })
    .to(parts, exit, 0)
    .to(overlay, { autoAlpha: 0, duration: dur(0.26), ease: SOFT_IN }, dur(0.06));
}

function spawn(
  overlay: HTMLElement,
  emoji: HTMLElement,
  { type = 'confetti', colors, count = 0 }: CelebrateOptions,
): void {
  const layer = partOf(overlay, 'particles');
  if (!layer) return;
  const palette = colors?.length ? colors : COLORS;
  const box = emoji.getBoundingClientRect();
  const origin = layer.getBoundingClientRect();
  // Relative to the layer that holds the particles: an emoji 40px wide at 200 in a layer at 50
  // gives x = 170, and a 10px particle gets left 165.
  const center = { x: box.left - origin.left + box.width / 2, y: box.top - origin.top + box.height / 2 };
  const add = (size: number, style: Partial<CSSStyleDeclaration>): HTMLElement => {
    const particle = el('i', { class: 'checkin-celebrate-particle' });
    const place = {
      left: `${center.x - size / 2}px`,
      top: `${center.y - size / 2}px`,
      width: `${size}px`,
      height: `${size}px`,
    };
    Object.assign(particle.style, { borderRadius: '50%' }, place, style);
    layer.append(particle);
    return particle;
  };

  const ring = add(90, { border: `2px solid ${palette[0]}` });
  const open = { scale: 2.8, opacity: 0, duration: dur(0.7), ease: E_OUT, onComplete: () => ring.remove() };
  gsap.fromTo(ring, { scale: 0.3, opacity: 0.4 }, open);
  const fly = type === 'confetti' ? flyConfetti : type === 'bubble' ? riseBubble : driftGlow;
  for (let index = 0; index < count; index++) fly(add, palette[index % palette.length]!);
  const mine = current;
  // The exit keeps the same object in `current`, so a mismatch means that this run is over, and a
  // newer one's particles must stay.
  setTimeout(() => mine === current && emptyParticles(overlay), PARTICLES_GONE_MS);
}

type Add = (size: number, style: Partial<CSSStyleDeclaration>) => HTMLElement;

function flyConfetti(add: Add, background: string): void {
  const borderRadius = Math.random() < 0.5 ? '2px' : '50%';
  const particle = add(random(5, 11), { background, borderRadius, opacity: '0' });
  const angle = random(0, 2 * Math.PI);
  const distance = random(80, 300);
  // Flattened to 60% and lifted by 40px: 300px straight up gives -220, straight down 140.
  const y = Math.sin(angle) * distance * 0.6 - 40;
  const burst = { x: Math.cos(angle) * distance, y, rotation: random(-360, 360), scale: random(0.7, 1.2), opacity: 1 };
  gsap.to(particle, { ...burst, duration: dur(random(0.45, 0.6)), ease: E_OUT });
  const fall = { y: y + random(180, 340), opacity: 0, duration: dur(random(0.9, 1.4)), delay: dur(0.5), ease: E_IN };
  // The burst may last until 0.6 s, but the fall begins at 0.5 s: `auto` then takes y and opacity
  // from the burst, while x, rotation and scale run on.
  gsap.to(particle, { ...fall, overwrite: 'auto', onComplete: () => particle.remove() });
}

function riseBubble(add: Add, background: string): void {
  const particle = add(random(8, 22), { background, opacity: '0' });
  const rise = { x: random(-50, 50), y: -random(90, 230), scale: 1.25, opacity: 0.55 };
  gsap.to(particle, { ...rise, duration: dur(random(1.4, 2.2)), ease: SOFT_OUT });
  const fade = { opacity: 0, duration: dur(0.6), delay: dur(random(0.9, 1.6)), ease: E_IN };
  // The fade takes over opacity alone, so the bubble keeps rising while it vanishes.
  gsap.to(particle, { ...fade, overwrite: 'auto', onComplete: () => particle.remove() });
}

function driftGlow(add: Add, background: string): void {
  const particle = add(random(5, 9), { background, opacity: '0.8' });
  const angle = random(0, 2 * Math.PI);
  const distance = random(60, 180);
  const drift = { x: Math.cos(angle) * distance, y: Math.sin(angle) * distance, scale: 1.6, opacity: 0 };
  gsap.to(particle, { ...drift, duration: dur(random(1.2, 2)), ease: SOFT_OUT, onComplete: () => particle.remove() });
}
