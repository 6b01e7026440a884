/*
 * Turns clicks, treats and carrying about into reactions of the character. Clicks calls one of the
 * private answers by how many clicks came, while the page calls treat, pickUp and drop. What may
 * play depends on rest, on the quiet of a focus timer, on the user's settings and, for treats and
 * the flip, on cooldowns.
 */
import { bridge } from '../../../shell/bridge/page/bridge';
import { Clicks } from '../../pet/shared/clicks';
import { Cooldowns } from '../../pet/shared/cooldowns';
import { CANDY, DROP, FLIP, OPEN, PAT, POKE, type Reaction, TICKLE } from '../shared/reactions';
import type { Character } from './character';
import type { Situation } from './situation';

const TREATS: Readonly<Record<'candy' | 'tickle', Reaction>> = { candy: CANDY, tickle: TICKLE };

/** What clicks on the character and the treats of its menu do. */
export class Gestures {
  readonly clicks = new Clicks({
    one: () => this.poke(),
    two: () => this.open(),
    more: () => this.pat(),
    // flip() returns false while quiet, settings or its cooldown bar it, and the flurry then
    // counts as a pat.
    flurry: () => this.flip() || this.pat(),
  });
  private readonly cooldowns = new Cooldowns();

  constructor(
    private readonly element: HTMLElement,
    private readonly character: Character,
    private readonly situation: Situation,
  ) {}

  treat(kind: 'candy' | 'tickle'): void {
    if (!Object.hasOwn(TREATS, kind) || this.character.isResting || this.situation.isQuiet) return;
    // Asked last, so a treat refused above doesn't touch the cooldown.
    if (!this.cooldowns.begin(kind)) return;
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
    // Unlike pat and flip this doesn't ask for quiet: a single click is answered during focus too.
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
    if (!this.cooldowns.begin('flip')) return false;
    this.character.mark();
    this.character.react(FLIP);
    this.move('is-shaking');
    return true;
  }

  /** A movement of the whole character, from its beginning. */
  private move(name: 'is-shaking' | 'is-dropped'): void {
    // Adding a class that is already there changes nothing, so a second shake in a row needs it
    // taken off first.
    this.element.classList.remove('is-shaking', 'is-dropped');
    void this.element.offsetWidth; // The browser takes note of the removal.
    this.element.classList.add(name);
  }
}
