import { steadyNow } from '../../../base/data/shared/steady-time';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { Ms } from '../../../shell/store/shared/records';
import { ClickCounter, RUN_GAP } from '../../pet/shared/clicks';
import { CANDY, DROP, FLIP, OPEN, PAT, POKE, type Reaction, TICKLE } from '../shared/reactions';
import type { Character } from './character';
import type { Situation } from './situation';

const FLIP_LOCK_MS: Ms = 10_000;
const TREAT_LOCK_MS: Ms = 30_000;
const TREATS: Readonly<Record<'candy' | 'tickle', Reaction>> = { candy: CANDY, tickle: TICKLE };

/** What clicks on the character and the treats of its menu do. */
export class Gestures {
  private readonly clicks = new ClickCounter();
  /** What a run of clicks becomes unless another click follows. */
  private pending: ReturnType<typeof setTimeout> | undefined;
  private readonly lockedUntil = new Map<string, Ms>();

  constructor(
    private readonly element: HTMLElement,
    private readonly character: Character,
    private readonly situation: Situation,
  ) {}

  click(): void {
    const place = this.clicks.click(steadyNow());
    clearTimeout(this.pending);
    if (place === 'flurry') {
      this.clicks.endRun();
      if (!this.flip()) this.pat();
    } else if (place === 1) this.pending = setTimeout(() => this.poke(), RUN_GAP);
    else if (place === 2) this.pending = setTimeout(() => this.open(), RUN_GAP);
    else this.pat();
  }

  /** What was clicked so far was meant for something else. */
  forgetClicks(): void {
    clearTimeout(this.pending);
    this.clicks.endRun();
  }

  treat(kind: 'candy' | 'tickle'): void {
    if (!Object.hasOwn(TREATS, kind) || this.character.isResting || this.situation.isQuiet) return;
    if (!this.lock(kind, TREAT_LOCK_MS)) return;
    this.character.mark();
    this.character.react(TREATS[kind]);
  }

  pickUp(): void {
    if (this.situation.isQuiet || !this.situation.behavior.interact.hold) return;
    this.character.mark();
    this.character.hold('34');
  }

  drop(): void {
    if (this.situation.isQuiet || !this.situation.behavior.interact.hold) return;
    this.character.react(DROP);
    this.move('is-dropped');
  }

  private poke(): void {
    if (this.character.isResting || !this.situation.behavior.interact.poke) return;
    this.character.mark();
    if (this.character.isAsleep) this.character.glare();
    else this.character.react(POKE);
  }

  private open(): void {
    this.character.react(OPEN);
    bridge?.ipc.send('show-main-window');
  }

  private pat(): void {
    if (this.character.isResting || this.situation.isQuiet || !this.situation.behavior.interact.poke) return;
    this.character.mark();
    this.character.react(PAT);
  }

  private flip(): boolean {
    if (this.situation.isQuiet || !this.situation.behavior.interact.pokeCombo) return false;
    if (!this.lock('flip', FLIP_LOCK_MS)) return false;
    this.character.mark();
    this.character.react(FLIP);
    this.move('is-shaking');
    return true;
  }

  /** False: the last time was too short a while ago. */
  private lock(name: string, ms: Ms): boolean {
    const now = steadyNow();
    if (now < (this.lockedUntil.get(name) ?? 0)) return false;
    this.lockedUntil.set(name, now + ms);
    return true;
  }

  /** A movement of the whole character, from its beginning. */
  private move(name: 'is-shaking' | 'is-dropped'): void {
    this.element.classList.remove('is-shaking', 'is-dropped');
    void this.element.offsetWidth; // The browser takes note of the removal.
    this.element.classList.add(name);
  }
}
