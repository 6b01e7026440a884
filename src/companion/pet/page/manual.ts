/*
 * Fills and runs the pet's manual: its name, the recipe of its look, the latest coin entries and
 * its behavior settings. `openManual` reads everything afresh from the pet and the Store, then
 * opens the dialog. The name alone waits for a save, so `holdsName`, the dialog and `unsaved` work
 * together to notice and keep typing that isn't stored yet. `bindManual` has to run once before
 * the buttons do anything.
 */
import { html, render } from 'lit-html';
import { timeName } from '../../../base/data/shared/day-names';
import { cutText } from '../../../base/data/shared/text';
import { byId, onClick, setText } from '../../../base/dom/page/elements';
import { onEnter } from '../../../base/dom/page/keys';
import { modules } from '../../../shell/modules/page/modules';
import { keep, keeping } from '../../../shell/store/page/keep';
import { Store } from '../../../shell/store/page/store';
import type { CoinLogEntry } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { KeptTyping } from '../../../shell/ui/page/kept-typing';
import { showToast } from '../../../shell/ui/page/toast';
import { partNames } from '../../gacha/shared/draw';
import { readLook, storedLook, withoutPlaces } from '../../gacha/shared/placement';
import { drawNumber, readGacha } from '../../gacha/shared/record';
import { MAX_NAME } from '../shared/behavior';
import { fillManualControls } from './behavior-controls';
import { currentPet, setPet } from './pet';

const SHOWN_COINS = 10;
const COIN_SOURCES: Record<CoinLogEntry['from'], string> = {
  feed: '喂食',
  interact: '互动',
  pomodoro: '番茄大餐',
  txn: '记一笔',
  exercise: '运动',
  diary: '手账',
  levelup: '升级',
  draw: '抽蛋',
  bonus: '赠币',
  streak: '学习连登',
};

const nameField = (): HTMLInputElement => byId<HTMLInputElement>('pet-manual-name-input')!;
/**
 * True while the field holds a name worth keeping. For a pet called "Momo", "Momo2" counts, but "
 * Momo " doesn't, because it is trimmed first, and neither does an emptied field.
 */
const holdsName = (): boolean => ![currentPet()?.name, ''].includes(nameField().value.trim());

/** All but the name is stored as it changes. */
const dialog = new Dialog('pet-manual-modal', {
  holdsText: holdsName,
  // The field is emptied first: `holdsName` is false from then on, so the callback of `unsaved`
  // has no name to give. `unsaved` is declared further down, which works because this runs only
  // after the module has loaded.
  onLoss() {
    nameField().value = '';
    unsaved.soon();
  },
});
const unsaved = new KeptTyping('pet-manual-modal', () => (holdsName() ? { name: nameField().value } : undefined));

function renderRecipe(): void {
  setText('pet-manual-recipe', partNames(Store.load('petAppearance')).join(' × ') || '还没有形象记录');
  const gacha = readGacha(Store.load('petGacha'));
  // Before the first draw there is no number to show, so the note explains what will appear here.
  const note =
    gacha.count > 0 ? `累计抽蛋 #${drawNumber(gacha)}` : '命运扭蛋尚未开张——首次抽蛋后这里会记录每一张配方卡。';
  setText('pet-manual-recipe-note', note);
}

function renderCoinLog(): void {
  // The pet is certain here, because `openManual` returns early without one.
  const { coins, coinLog } = currentPet()!;
  setText('pet-manual-coin-balance', String(coins));
  // New entries stand at the end of the log: of 25 the last 10 are taken and turned round, so the
  // newest is on top. A shorter log is shown whole.
  const rows = coinLog.slice(-SHOWN_COINS).toReversed();
  // A source without a label shows its raw key. The sign is written apart from the amount, so -5
  // becomes "−5" with a real minus sign, and 0 counts as a plus.
  const row = ({ t, from, delta }: CoinLogEntry) =>
    html`<li>
      <time class="count">${timeName(t)}</time>${COIN_SOURCES[from] ?? from}
      <strong class="pet-coin-delta ${delta < 0 ? 'minus' : 'plus'}">${delta < 0 ? '−' : '+'}${Math.abs(delta)}</strong>
    </li>`;
  const empty = html`<li class="hint">还没有流水——喂它点吃的，就有第一笔了。</li>`;
  render(rows.length > 0 ? rows.map(row) : empty, byId('pet-manual-coin-log')!);
}

export function openManual(): void {
  const pet = currentPet();
  if (!pet) return;
  // Typing that was kept from an earlier visit wins over the stored name.
  nameField().value = unsaved.last?.name ?? pet.name;
  byId('pet-manual-open-appearance')!.hidden = !modules.LorwenPetAppearance;
  renderRecipe();
  renderCoinLog();
  fillManualControls(pet.behavior);
  dialog.open(nameField());
}

/**
 * Stores the trimmed name, cut to `MAX_NAME`. An empty one is valid and takes the name away, which
 * the toast then says.
 */
async function saveName(): Promise<void> {
  const pet = currentPet();
  if (!pet) return;
  const name = cutText(nameField().value.trim(), MAX_NAME);
  // Waits for the write: if it fails, the typed name still counts as unsaved and no toast claims
  // otherwise.
  if (!(await keeping(() => setPet({ ...pet, name })).kept)) return;
  unsaved.soon();
  showToast(name ? `它现在叫「${name}」` : '已恢复默认名牌');
}

/** Puts every part where it was at first. */
async function resetPlaces(): Promise<void> {
  // A missing look and one without a body are told apart, and neither is written back. Only a look
  // with a body is read, stripped of its places and stored.
  const look = Store.load('petAppearance');
  if (!look) return showToast('还没有形象记录，无需重置', 'info');
  if (!look.body) return showToast('形象记录异常，未做改动', 'error');
  if (await keep({ petAppearance: storedLook(withoutPlaces(readLook(look))) })) showToast('摆放位置已归零');
}

export function bindManual(): void {
  onClick('pet-manual-name-save', () => void saveName());
  onEnter(nameField(), () => void saveName());
  nameField().addEventListener('input', () => unsaved.soon());
  onClick('pet-manual-reset-pose', () => void resetPlaces());
  onClick('pet-manual-open-appearance', () => {
    dialog.close();
    modules.LorwenPetAppearance?.open();
  });
}
