/*
 * Runs the dialog in which the user moves the parts of the worn look about. openDressingRoom loads
 * the stored look into a step history, draws the room and creates a live character in it; onClosed
 * takes both down. Actions that change the look go through wear, which dresses the character and
 * redraws the controls from the same step. Only save stores the look. A non-null `look` also
 * serves as the sign that the dialog is open.
 */
import { render } from 'lit-html';
import { byId } from '../../../base/dom/page/elements';
import { modules } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import { Dialog } from '../../../shell/ui/page/dialog';
import { showToast } from '../../../shell/ui/page/toast';
import type { EmotionId, Mate } from '../../engine/page/api';
import { isSameMate, type PartField, type PlacedLook, readLook, storedLook } from '../shared/placement';
import { Steps } from '../shared/steps';
import { type RoomActions, roomTemplate } from './dressing-room-view';
import { wearLook } from './gacha-record';
import { VIEW_BOX } from './placing';

/** While the dialog is open. */
let look: Steps<PlacedLook> | null = null;
/** As it was when the dialog opened. */
let worn = '';
let mate: Mate | undefined;
/** The companion before the present one, and that one as it was when the dialog opened. */
let earlier: PlacedLook | undefined;
let present: PlacedLook | undefined;
/** On offer for as long as the dialog is open, whatever is tried on. */
let accessories: string[] = [];
let selected: PartField = 'face';
/**
 * Not reset on opening, so the room starts with the emotion that was last tried on.
 */
let emotion: EmotionId = '02';

const dialog = new Dialog('pet-appearance-modal', { onClosed, holdsText: hasMoved, onLoss });
const preview = (): HTMLElement => byId('pet-appearance-preview')!;

function draw(): void {
  if (!look) return;
  const { now, canUndo, canRedo } = look;
  const isEarlier = earlier && isSameMate(now, earlier);
  const state = { look: now, canUndo, canRedo, selected, emotion };
  // While the earlier companion is tried on, the present one becomes the other, so the same button
  // leads back and forth. Each comes with its own accessory on offer.
  const offer = isEarlier
    ? { accessories: accessoriesWith(earlier?.accessory?.id), other: present }
    : { accessories, other: earlier };
  render(roomTemplate({ ...state, ...offer }, actions), byId('pet-appearance-body')!);
}

/** After every change of the look. */
function wear(): void {
  if (look) mate?.wear(storedLook(look.now));
  draw();
}

const actions: RoomActions = {
  select(field) {
    selected = field;
    draw();
  },
  edit(next) {
    look?.edit(next);
    wear();
  },
  settle() {
    look?.settle();
  },
  // The first settle closes a gesture that is still open, so this change doesn't merge with it;
  // the last one makes it a step by itself.
  change(next) {
    look?.settle();
    actions.edit(next);
    look?.settle();
  },
  undo() {
    look?.undo();
    wear();
  },
  redo() {
    look?.redo();
    wear();
  },
  show(id) {
    emotion = id;
    mate?.setEmotion(id);
    draw();
  },
  play(antic) {
    mate?.resetIdle();
    mate?.antic(antic);
  },
  async save() {
    // If the look can't be stored, the dialog stays open with everything that was placed.
    if (!look || dialog.isLeaving || !(await wearLook(storedLook(look.now)))) return;
    dialog.close();
    showToast('摆位已保存，全局形象已换上');
  },
};

/**
 * The set keeps 'wings' from being listed twice; undefined and 'none' both give just ['wings'].
 */
const accessoriesWith = (drawn: string | undefined): string[] =>
  [...new Set([drawn, 'wings'])].filter((id) => id !== undefined && id !== 'none') as string[];

export function openDressingRoom(): void {
  if (look || !modules.LWHost) return;
  const stored = readLook(Store.load('petAppearance'));
  look = new Steps(stored);
  worn = JSON.stringify(storedLook(stored));
  selected = stored.face ? 'face' : 'accessory';
  const gacha = Store.load('petGacha');
  earlier = gacha?.earlier && readLook(gacha.earlier);
  present = stored;
  accessories = accessoriesWith(gacha?.drawnAccessory ?? stored.accessory?.id);
  // Drawn before the dialog opens, because preview() finds its element only once the template is
  // in the page; the character is created in that element afterwards.
  draw();
  dialog.open(preview());
  mate = modules.LWHost.create(preview(), { appearance: storedLook(stored), emotion, viewBox: VIEW_BOX });
}

/** What was placed is kept like a typed text. */
function hasMoved(): boolean {
  // Compares with the look as text, so undoing every move counts as not having moved.
  return look !== null && JSON.stringify(storedLook(look.now)) !== worn;
}

function onLoss(): void {
  // Takes the present look as the new starting point, after which hasMoved answers false until
  // something moves again.
  if (look) worn = JSON.stringify(storedLook(look.now));
}

function onClosed(): void {
  mate?.destroy();
  mate = undefined;
  // Lets the dialog be opened again, and makes a late draw or key press do nothing.
  look = null;
  render(null, byId('pet-appearance-body')!);
}

/** The page's own undo would bring something back from the recycle bin. */
function onKey(event: KeyboardEvent): void {
  // With Shift held the key arrives as 'Z', hence the lower case.
  if (!look || !(event.ctrlKey || event.metaKey) || event.key.toLowerCase() !== 'z') return;
  event.preventDefault();
  event.stopPropagation();
  if (event.shiftKey) actions.redo();
  else actions.undo();
}

export function bindDressingRoom(): void {
  // Capturing at the document runs this before the handlers of the elements below, so
  // stopPropagation can keep the key from them.
  document.addEventListener('keydown', onKey, { capture: true });
}
