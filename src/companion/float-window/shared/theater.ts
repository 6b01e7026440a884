import { HOUR_MS, MINUTE_MS } from '../../../base/data/shared/dates';
import type { FloatBehavior, Ms } from '../../../shell/store/shared/records';
import { ASLEEP } from './reactions';

const SHORTEST_GAP = 8 * MINUTE_MS;
const LONGEST_GAP = 15 * MINUTE_MS;
const SCENE_MS: Ms = 2000;

export const PACE = {
  quiet: { gaps: 2, perHour: 3 },
  normal: { gaps: 1, perHour: 6 },
  drama: { gaps: 0.5, perHour: 12 },
};

type Scenes = readonly (readonly [face: string, weight: number])[];

/** Mostly calm faces, and never a cross one. */
export const SCENES = {
  morning: [
    ['02', 40],
    ['35', 16],
    ['32', 10],
    ['30', 6],
    ['10', 10],
    ['98', 2],
  ],
  workday: [
    ['02', 34],
    ['35', 14],
    ['30', 16],
    ['04', 8],
    ['10', 10],
    ['98', 2],
  ],
  evening: [
    ['02', 30],
    ['35', 14],
    ['32', 8],
    ['30', 6],
    ['04', 6],
    ['06', 8],
    ['10', 10],
    ['98', 2],
  ],
  night: [],
  focus: [
    ['02', 36],
    ['30', 24],
    ['32', 12],
    ['35', 10],
    ['04', 2],
  ],
} satisfies Record<string, Scenes>;

export type Bucket = keyof typeof SCENES;

export function sceneTime(date: Date, isBusy: boolean): Bucket {
  const hour = date.getHours();
  if (isBusy) return 'focus';
  if (hour >= 23 || hour < 6) return 'night';
  if (hour < 9) return 'morning';
  if (hour >= 18) return 'evening';
  return date.getDay() % 6 === 0 ? 'morning' : 'workday';
}

/** Times of the day that it feels, each once a day; in minutes, the last one included. */
const FEELINGS = [
  { from: 6 * 60, to: 9 * 60 - 1, face: '01', lasts: 2500 },
  { from: 14 * 60 + 30, to: 15 * 60 + 30, face: '06', lasts: 1800 },
  { from: 23 * 60, to: 24 * 60 - 1, face: '03', lasts: 900 },
];

export interface Scene {
  face: string;
  lasts: Ms;
  /** Whatever is shown by then gives way to calm; else only this face. */
  isFirm?: true;
}

export interface Stage {
  /** What the character shows; undefined: there is none. */
  face: string | undefined;
  isShown: boolean;
  /** A task of the agent or a focus timer of the user runs. */
  isBusy: boolean;
}

const isAwake = ({ face }: Stage): boolean => face !== undefined && face !== ASLEEP;

/** What the companion does of its own accord. */
export class FloatTheater {
  nextPlayAt: Ms;
  private played: Ms[] = [];
  private lastFace = '';
  private day = '';
  private readonly felt = new Set<object>();
  /** What a time is by the calendar. */
  dateOf = (now: Ms): Date => new Date(now);

  constructor(
    now: Ms,
    private readonly random: () => number,
  ) {
    this.nextPlayAt = now + this.gap('normal');
  }

  /** Asked every half minute. A feeling comes before a scene. */
  check(now: Ms, { theater, liveliness, timeAware }: FloatBehavior, stage: Stage): Scene | null {
    if (!theater) return null;
    const date = this.dateOf(now);
    if (this.day !== date.toDateString()) this.felt.clear();
    this.day = date.toDateString();
    if (!stage.isShown) return null;
    const feeling = timeAware && isAwake(stage) ? this.feel(date) : null;
    return feeling ?? this.nextScene(now, liveliness, stage);
  }

  private feel(date: Date): Scene | null {
    const minute = date.getHours() * 60 + date.getMinutes();
    const feeling = FEELINGS.find((one) => !this.felt.has(one) && minute >= one.from && minute <= one.to);
    if (!feeling) return null;
    this.felt.add(feeling);
    return { face: feeling.face, lasts: feeling.lasts, isFirm: true };
  }

  private nextScene(now: Ms, liveliness: FloatBehavior['liveliness'], stage: Stage): Scene | null {
    const bucket = sceneTime(this.dateOf(now), stage.isBusy);
    if (SCENES[bucket].length === 0 || now < this.nextPlayAt) return null;
    if (this.hourCount(now) >= PACE[liveliness].perHour) return null;
    this.nextPlayAt = now + this.gap(liveliness);
    return this.play(now, bucket, stage);
  }

  /** A scene of these, whether or not it is time for one. */
  play(now: Ms, bucket: Bucket, stage: Stage): Scene | null {
    const scenes: Scenes = SCENES[bucket];
    if (scenes.length === 0 || !isAwake(stage)) return null;
    this.played.push(now);
    this.lastFace = this.choose(scenes.filter(([face]) => face !== this.lastFace));
    return { face: this.lastFace, lasts: SCENE_MS };
  }

  hourCount(now: Ms): number {
    this.played = this.played.filter((at) => now - at <= HOUR_MS);
    return this.played.length;
  }

  /** Forgets what was played; the next scene may come at once. */
  reset(): void {
    this.played = [];
    this.lastFace = '';
    this.nextPlayAt = 0;
  }

  private choose(scenes: Scenes): string {
    let rest = this.random() * scenes.reduce((sum, [, weight]) => sum + weight, 0);
    const chosen = scenes.find(([, weight]) => {
      rest -= weight;
      return rest < 0;
    });
    return (chosen ?? scenes.at(-1)!)[0];
  }

  private gap(liveliness: FloatBehavior['liveliness']): Ms {
    return (SHORTEST_GAP + this.random() * (LONGEST_GAP - SHORTEST_GAP)) * PACE[liveliness].gaps;
  }
}
