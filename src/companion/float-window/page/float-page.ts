import { byId, el } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { PageBridge } from '../../../shell/bridge/shared/page-bridge';
import type { AgentProgressEvent, PetBusDetail } from '../../../shell/bridge/shared/types';
import { Store } from '../../../shell/store/page/store';
import { sleepAfterOf } from '../../engine/shared/idle-times';
import { agentStatus, THINKING } from '../shared/agent-status';
import { FEAST, type Reaction, SPARKLE, STAR_EYES } from '../shared/reactions';
import { Character } from './character';
import { Gestures } from './gestures';
import { watchPresses } from './press';
import { Situation } from './situation';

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

  constructor(element: HTMLElement) {
    const body = element.appendChild(el('div', { class: 'float-body' }));
    this.character = new Character(body);
    this.gestures = new Gestures(element, this.character, this.situation);
    watchPresses(element, {
      onPress: (isPressed) => {
        this.situation.isPressed = isPressed;
        this.character.setPressed(isPressed);
      },
      onHold: () => this.gestures.pickUp(),
      onDrop: () => this.gestures.drop(),
      onClick: () => this.gestures.click(),
    });
    element.addEventListener('contextmenu', (event) => {
      event.preventDefault();
      bridge?.ipc.send('float-show-menu');
    });
  }

  async start(): Promise<void> {
    if (bridge) this.listen(bridge);
    // The defaults serve where a file can't be read.
    await Promise.allSettled([Store.read('petAppearance'), Store.read('petState')]);
    this.character.draw();
    this.followLook();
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
    ipc.on('float-gaze', (x, y) => {
      if (situation.behavior.gazeFollow) this.character.look(x, y);
      this.character.keepAwake();
    });
    ipc.on('float-interact', (kind) => this.gestures.treat(kind));
    ipc.on('float-settings-updated', (behavior) => {
      situation.behavior = behavior;
    });
    ipc.on('float-visible', (isShown) => {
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
    if (!answer?.running) return;
    this.situation.isAgentBusy = true;
    this.character.show(THINKING.face);
  }

  private followAgent(event: AgentProgressEvent): void {
    const status = agentStatus(event);
    if (!status) return;
    this.situation.isAgentBusy = status.isBusy ?? this.situation.isAgentBusy;
    if (status.isDone) this.character.celebrate();
    this.character.show(status.face);
  }

  private followUser({ type }: PetBusDetail): void {
    if (type === 'focus_start' || type === 'focus_end') this.situation.isFocusing = type === 'focus_start';
    const joy = JOYS[type];
    if (!joy || this.character.isResting) return;
    this.character.mark();
    this.character.react(joy);
  }
}

export function startFloatPage(): void {
  const element = byId('float-pet');
  if (element) void new FloatPage(element).start();
}
