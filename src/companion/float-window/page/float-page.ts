/*
 * Runs the companion's page: events from the main process, presses, clicks and the pointer's way
 * become faces, reactions, scenes and signs. The listeners of the bridge write behaviour, tasks
 * and focus into one Situation, which the gestures, the pointer's reactions and the scenes read
 * when they have to decide. Signs go through the placard, and while one is up a click follows its
 * route instead of reaching the character. startFloatPage builds the page; start() then listens,
 * waits for the stored look, draws, and sets the repeated check for scenes going.
 */
import { steadyNow } from '../../../base/data/shared/steady-time';
import { byId, el } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { PageBridge } from '../../../shell/bridge/shared/page-bridge';
import type { AgentProgressEvent, PetBusDetail } from '../../../shell/bridge/shared/types';
import { loadFonts } from '../../../shell/start/page/fonts';
import { Store } from '../../../shell/store/page/store';
import { sleepAfterOf } from '../../engine/shared/idle-times';
import { inDnd, readBehavior } from '../../pet/shared/behavior';
import { agentStatus, THINKING } from '../shared/agent-status';
import { GAZE_REACH } from '../shared/gaze';
import { FloatHover } from '../shared/hover';
import { FEAST, type Reaction, SPARKLE, STAR_EYES } from '../shared/reactions';
import { type Sign, signOf, TASK_DONE } from '../shared/signs';
import { FloatTheater, type Stage } from '../shared/theater';
import { Character } from './character';
import { drawTomatoHat } from './drawings';
import { Gestures } from './gestures';
import { fadeOut, Placard } from './placard';
import { tellPointedAt } from './pointed-at';
import { watchPresses } from './press';
import { hoverProbe, theaterProbe } from './probes';
import { Situation } from './situation';

const SCENE_CHECK_MS = 30_000;

const petBehavior = () => readBehavior(Store.load('petState')?.behavior);

/** What the user does elsewhere pleases it. */
const JOYS: Partial<Record<PetBusDetail['type'], Reaction>> = {
  pomodoro_done: FEAST,
  txn_added: SPARKLE,
  exercise_done: SPARKLE,
  diary_added: STAR_EYES,
};

/** The page that is nothing but the companion. */
export class FloatPage {
  private readonly situation = new Situation();
  private readonly character: Character;
  private readonly gestures: Gestures;
  private readonly placard: Placard;
  private readonly hover = new FloatHover();
  private readonly theater = new FloatTheater(steadyNow(), Math.random);
  private hat: SVGElement | null = null;

  constructor(private readonly element: HTMLElement) {
    this.theater.dateOf = () => new Date();
    // The character doesn't exist yet at this point. The callback looks it up only when a sign
    // goes up, after the constructor has set it.
    this.placard = new Placard(element, () => this.character.show('35'));
    const body = element.appendChild(el('div', { class: 'float-body' }));
    this.character = new Character(body);
    this.gestures = new Gestures(element, this.character, this.situation);
    watchPresses(element, {
      onPress: (isPressed) => this.character.setPressed(isPressed),
      onHold: () => this.gestures.pickUp(),
      onDrop: () => this.gestures.drop(),
      onClick: () => this.click(),
    });
    element.addEventListener('contextmenu', (event) => {
      event.preventDefault();
      bridge?.ipc.send('float-show-menu');
    });
    tellPointedAt();
    this.publishProbes();
  }

  private publishProbes(): void {
    const { theater, situation, character } = this;
    const __theater = theaterProbe({
      theater,
      situation,
      stage: () => this.stage,
      show: (scene) => character.play(scene),
      check: () => this.playScene(),
    });
    Object.assign(globalThis, { __hover: hoverProbe(this.hover), __theater });
  }

  async start(): Promise<void> {
    // Comes before the first await, so that what is sent while the files are read finds its
    // listener.
    if (bridge) this.listen(bridge);
    // The defaults serve where a file can't be read.
    await Promise.allSettled([Store.read('petAppearance'), Store.read('petState')]);
    this.character.draw();
    this.followLook();
    setInterval(() => this.playScene(), SCENE_CHECK_MS);
    void loadFonts();
    await this.askForTasks();
  }

  private followLook(): void {
    const sleepAfter = (): number => sleepAfterOf(Store.load('petState')?.behavior);
    let drawn = sleepAfter();
    Store.on('petAppearance', () => this.character.draw());
    Store.on('petState', () => {
      if (sleepAfter() === drawn) return;
      drawn = sleepAfter();
      this.character.draw();
    });
  }

  private listen({ ipc }: PageBridge): void {
    const { situation } = this;
    ipc.on('float-gaze', (x, y, distance) => {
      if (situation.behavior.gazeFollow) this.character.look(x, y);
      this.character.keepAwake();
      this.followPointer(x, y, distance);
    });
    ipc.on('float-interact', (kind) => this.gestures.treat(kind));
    ipc.on('float-settings-updated', (behavior) => {
      situation.behavior = behavior;
    });
    ipc.on('float-visible', (isShown) => {
      // Has to compare before isShown is overwritten. Only the step from hidden to shown asks
      // again; isShown starts as true, and start() asks for itself.
      if (isShown && !situation.isShown) void this.askForTasks();
      situation.isShown = isShown;
      this.character.setShown(isShown);
    });
    ipc.on('agent-progress', (event) => this.followAgent(event));
    ipc.on('pet-behavior-event', (event) => this.followUser(event));
    ipc.invoke('float-get-settings').then(
      (behavior) => {
        situation.behavior = behavior;
      },
      () => {},
    );
  }

  /** Nobody tells a window that has just opened of tasks that run already. */
  private async askForTasks(): Promise<void> {
    const answer = await bridge?.ipc.invoke('agent-is-running').catch(() => null);
    if (!answer) return;
    // Replaces the whole set, so a task whose end went unheard drops out. A failed request returns
    // above and keeps the known tasks.
    this.situation.tasks = new Set(answer.tasks);
    if (answer.running) this.character.show(THINKING.face);
  }

  private followAgent(event: AgentProgressEvent): void {
    const status = agentStatus(event);
    if (!status) return;
    // Taken anew for each event, as askForTasks puts another set in its place.
    const { tasks } = this.situation;
    // A task that reports busy twice still counts once. With two tasks running, the end of one
    // leaves one entry, and the agent stays busy.
    if (status.isBusy) tasks.add(event.taskId ?? '');
    else if (status.isBusy === false) tasks.delete(event.taskId ?? '');
    if (status.isDone) this.character.celebrate();
    this.character.show(status.face);
    // After the face, because a board that goes up at once shows face 35, which 33 would otherwise
    // replace.
    if (status.isDone) this.holdUp(TASK_DONE);
  }

  private followUser(event: PetBusDetail): void {
    const { type } = event;
    if (type === 'focus_start' || type === 'focus_end') this.setFocusing(type === 'focus_start');
    const sign = signOf(event);
    if (sign) this.holdUp(sign);
    const joy = JOYS[type];
    if (!joy || this.character.isResting) return;
    this.character.mark();
    this.character.react(joy);
  }

  private setFocusing(on: boolean): void {
    this.situation.isFocusing = on;
    if (on && !this.hat) this.hat = this.element.appendChild(drawTomatoHat());
    if (on || !this.hat) return;
    fadeOut(this.hat);
    // Cleared at once though the element stays for the 420 ms of its fading, so a focus_start in
    // that time adds a fresh hat.
    this.hat = null;
  }

  private get isLeftAlone(): boolean {
    return inDnd(petBehavior().dnd, new Date());
  }

  private holdUp(sign: Sign): void {
    // A sign that may not show now is dropped, not kept for later. One already waiting in the
    // placard isn't asked about again.
    if (this.isLeftAlone || !petBehavior().placard[sign.kind]) return;
    this.placard.show(sign);
  }

  private click(): void {
    // Taken out first, since hide() sets the placard's route to null before float-jump is sent.
    const { route } = this.placard;
    if (!route) {
      this.gestures.clicks.click();
      return;
    }
    this.gestures.clicks.forget();
    this.placard.hide();
    bridge?.ipc.send('float-jump', { route });
  }

  private followPointer(x: number, y: number, distance: number): void {
    const { character, situation, placard } = this;
    // Handed over as a function, which the hover asks only once a greeting or a tease is otherwise
    // due. A no to a greeting uses it up for this approach; a no to a tease doesn't start its
    // cooldown.
    const mayPlay = (): boolean =>
      character.face !== undefined &&
      !character.isAsleep &&
      !character.isResting &&
      !character.isPressed &&
      !placard.route &&
      !situation.isAgentBusy &&
      !situation.isQuiet &&
      !this.isLeftAlone;
    // The offsets arrive as shares of the eyes' reach and become pixels here: 0.5 and -0.25 give x
    // 300 and y -100.
    const sample = { at: this.hover.now(), x: x * GAZE_REACH.x, y: y * GAZE_REACH.y };
    const reaction = this.hover.move(sample, distance, situation.behavior.interact, mayPlay);
    if (!reaction) return;
    character.mark();
    character.react(reaction);
  }

  private get stage(): Stage {
    const { isShown, isAgentBusy, isFocusing } = this.situation;
    // A focus timer counts as busy here even when focusQuiet is off.
    return { face: this.character.face, isShown, isBusy: isAgentBusy || isFocusing };
  }

  private playScene(): void {
    const scene = this.theater.check(steadyNow(), this.situation.behavior, this.stage);
    if (scene) this.character.play(scene);
  }
}

export function startFloatPage(): void {
  const element = byId('float-pet');
  if (element) void new FloatPage(element).start();
}
