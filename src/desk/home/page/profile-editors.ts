/*
 * Makes the profile on the home page editable: avatar, name, signature and personality type. Each
 * editor writes through keep and reports success only in its follow-up, so no toast claims a
 * change that was not stored. Nothing here redraws the card itself; that is left to those who
 * follow the stored keys. Avatar and type live in the user data, which is written as a whole,
 * while the name has a key of its own.
 */
import { errorMessage } from '../../../base/data/shared/objects';
import { byId, el, onClick } from '../../../base/dom/page/elements';
import { isComposing, onEnter } from '../../../base/dom/page/keys';
import { modules } from '../../../shell/modules/page/modules';
import { storedUser } from '../../../shell/settings/page/profile';
import { MBTI_TYPES } from '../../../shell/settings/shared/profile';
import { keep } from '../../../shell/store/page/keep';
import type { UserData } from '../../../shell/store/shared/records';
import { Dialog } from '../../../shell/ui/page/dialog';
import { compressImageFile, IMAGE_LIMITS } from '../../../shell/ui/page/images';
import { showToast } from '../../../shell/ui/page/toast';
import { shownName } from './profile-card';
import { bindSignature } from './signature';

/** Pixels of the longer side: the profile is written and synced whole at every small change. */
const AVATAR_SIDE = 512;

/**
 * The record is replaced whole, so the change is laid over what is stored at this moment; writing
 * the change alone would drop the other fields.
 */
const keepUser = (change: Partial<UserData>, then?: () => void): Promise<boolean> =>
  keep({ userData: { ...storedUser(), ...change } }, then);

async function takeAvatar(file: File): Promise<void> {
  try {
    // The stored user is read only after this wait, so a type chosen while the picture is being
    // compressed is not overwritten.
    const { dataUrl } = await compressImageFile(file, { ...IMAGE_LIMITS, maxSide: AVATAR_SIDE });
    void keepUser({ avatar: dataUrl }, () => showToast('头像上传成功'));
  } catch (error) {
    // Only a picture that cannot be read ends up here; the write is not awaited.
    console.warn('[home] 头像读取失败:', errorMessage(error));
    showToast('这张图片打不开，换一张试试', 'error');
  }
}

function bindAvatar(): void {
  const chooser = byId('avatar-upload', HTMLInputElement);
  if (!chooser) return;
  onClick('profile-avatar', () => chooser.click());
  chooser.addEventListener('change', () => {
    // The file has to be taken before the next line, since clearing the value also empties the
    // list of files.
    const [file] = chooser.files ?? [];
    chooser.value = ''; // The same file can be chosen again.
    if (file) void takeAvatar(file);
  });
}

function bindName(): void {
  const name = byId('profile-name');
  const input = byId('name-input', HTMLInputElement);
  if (!name || !input) return;
  // Also opens the field again with the typed text after a failed write, so nothing has to be
  // typed twice.
  const edit = (text: string): void => {
    input.value = text;
    input.hidden = false;
    name.hidden = true;
    input.focus();
    input.select();
  };
  // Enter, Escape and the loss of focus all end here. Escape passes an empty text, which closes
  // the field without writing.
  const leave = async (typed: string): Promise<void> => {
    if (input.hidden) return; // It loses the focus as it goes.
    // Has to be read before the field is hidden, as hiding takes the focus away. After a click
    // elsewhere it is false, and the focus stays where the user put it.
    const hadFocus = document.activeElement === input;
    input.hidden = true;
    name.hidden = false;
    if (hadFocus) name.focus();
    // The placeholder for a missing name is compared too, so leaving the field untouched does not
    // store it as a real name.
    if (!typed || typed === shownName()) return;
    if (!(await keep({ userName: typed }, () => showToast('名称修改成功')))) edit(typed);
  };
  name.addEventListener('click', () => edit(shownName()));
  input.addEventListener('blur', () => void leave(input.value.trim()));
  onEnter(input, () => void leave(input.value.trim()));
  input.addEventListener('keydown', (event) => {
    // While an input method is composing, Escape belongs to it and does not close the field.
    if (event.key === 'Escape' && !isComposing(event)) void leave('');
  });
}

const typeDialog = new Dialog('mbti-modal');

function bindType(): void {
  const types = MBTI_TYPES.map((type) => el('button', { class: 'btn', type: 'button' }, type));
  byId('profile-mbti-types')?.append(...types);
  for (const button of types) {
    button.addEventListener('click', () => {
      // The text of the button is the value that is stored, so a label must stay equal to its
      // type.
      void keepUser({ mbti: button.textContent }, () => showToast('MBTI人格类型已更新'));
      typeDialog.close();
    });
  }
  onClick('mbti-personality', () => {
    const { mbti } = storedUser();
    // Marked at every opening, since the type may have changed since the last one.
    for (const button of types) button.classList.toggle('btn-primary', button.textContent === mbti);
    typeDialog.open(types.find((button) => button.textContent === mbti));
  });
}

/**
 * To be called once: a second call would append the type buttons again and double the listeners.
 */
export function bindProfileEditors(): void {
  bindAvatar();
  bindName();
  bindSignature();
  bindType();
  for (const id of ['profile-badge', 'profile-badge-more'])
    onClick(id, () => modules.ChallengeModule?.openAchievementModal());
}
