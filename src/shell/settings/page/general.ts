/*
 * Connects the general settings' controls to what they change. Stored settings are shown at once,
 * shown again when their key changes in Store, and saved when the user changes them. Window size
 * and autostart go over the bridge to the main process instead.
 */
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { byId, setPressed } from '../../../base/dom/page/elements';
import { bridge } from '../../bridge/page/bridge';
import { Store } from '../../store/page/store';
import type { FloatSettings } from '../../store/shared/records';
import { BgmModule } from '../../ui/page/sound/bgm';
import { Sfx } from '../../ui/page/sound/sfx';
import { showToast } from '../../ui/page/toast';
import { bindSwitch, onChoice, setChoice } from './choices';

const NOTIFICATION_POLICIES = ['always', 'unfocused', 'never'] as const;

export function initGeneralSettings(): void {
  bindWindowSizes();
  initNotifications();
  // Only an explicit false turns it off, so with nothing stored autoplay shows as on.
  const isAutoPlay = (): boolean => recordOf(Store.load('bgmSettings')).autoPlay !== false;
  bindSwitch('settings-bgm-autoplay', 'bgmSettings', isAutoPlay, BgmModule.setAutoPlay);
  initSounds();
  initFloatLayer();
  void initAutostart();
}

function bindWindowSizes(): void {
  const buttons = document.querySelectorAll<HTMLElement>('.size-option-btn');
  const showSize = (): void => {
    for (const button of buttons) {
      const { width, height } = button.dataset;
      // With a tolerance of 2, a button for 1280 × 800 still shows as pressed at 1281 × 799. A
      // button without sizes gives NaN and is never pressed.
      setPressed(button, isNear(outerWidth, width) && isNear(outerHeight, height));
    }
  };
  showSize();
  window.addEventListener('resize', showSize);
  for (const button of buttons)
    button.addEventListener('click', () => {
      void bridge?.ipc.invoke('resize-window', Number(button.dataset.width), Number(button.dataset.height));
    });
}

/** Scaled screens round a window's size. */
const isNear = (pixels: number, wanted: string | undefined): boolean => Math.abs(pixels - Number(wanted)) <= 2;

function initNotifications(): void {
  // Used for showing and for saving, so an unknown value neither leaves all radio buttons
  // unchecked nor gets stored.
  const known = (value: unknown) => NOTIFICATION_POLICIES.find((policy) => policy === value) ?? 'unfocused';
  const show = (): void => setChoice('notification-policy', known(Store.load('notificationPolicy')));
  show();
  Store.on('notificationPolicy', show);
  onChoice('notification-policy', (chosen) => void Store.save('notificationPolicy', known(chosen)));
}

function initSounds(): void {
  const isOn = (): boolean => Sfx.settings().sfxOn;
  bindSwitch('settings-sfx-on', 'learningRewardSettings', isOn, (sfxOn) => {
    // Updated before the tick, so that the sound runs under the new setting; switching off asks
    // for no sound.
    Sfx.update({ sfxOn });
    if (sfxOn) Sfx.tick();
  });
  initVolume();
}

function initVolume(): void {
  const slider = byId('settings-sfx-volume', HTMLInputElement);
  const label = byId('settings-sfx-vol-label');
  if (!slider || !label) return;
  const show = (): void => {
    // The stored volume is a fraction and the slider counts in percent. Rounding is needed because
    // 0.29 * 100 gives 28.999999999999996.
    slider.value = String(Math.round(Sfx.settings().sfxVolume * 100));
    label.textContent = `${slider.value}%`;
    slider.style.setProperty('--fill', label.textContent);
  };
  show();
  Store.on('learningRewardSettings', show);
  // Dragging updates the volume at every step, while the sample sound waits for the change event
  // when the slider is let go.
  slider.addEventListener('input', () => Sfx.update({ sfxVolume: slider.valueAsNumber / 100 }));
  slider.addEventListener('change', () => Sfx.tick());
}

/**
 * Stored fields win over these defaults. Saving spreads the result again, so a change of the layer
 * keeps the window's position.
 */
const floatSettings = (): FloatSettings => ({ pos: null, alwaysOnTop: true, ...Store.load('floatSettings') });

function initFloatLayer(): void {
  const show = (): void => setChoice('float-layer', String(floatSettings().alwaysOnTop !== false));
  show();
  Store.on('floatSettings', show);
  onChoice('float-layer', (onTop) => {
    void Store.save('floatSettings', { ...floatSettings(), alwaysOnTop: onTop === 'true' });
  });
  // Asked only to see whether the call fails; the answer isn't used. Without a bridge the whole
  // chain is skipped and the choice stays visible.
  bridge?.ipc.invoke('float-get-settings').catch(() => {
    // No float window in this application.
    byId('settings-float-layer')!.hidden = true;
  });
}

async function initAutostart(): Promise<void> {
  const input = byId('settings-autostart-toggle', HTMLInputElement);
  if (!input || !bridge) return;
  const { ipc } = bridge;
  input.addEventListener('change', async () => {
    const wanted = input.checked;
    try {
      const answer = await ipc.invoke('autostart-set', wanted);
      // The toggle follows the answer, not the click: if the main process reports it as still off,
      // it goes back to off. A refusal restores the earlier state and shows the reason.
      input.checked = answer.success ? answer.enabled : !wanted;
      if (!answer.success) showToast(answer.error, 'warning');
    } catch {
      input.checked = !wanted;
    }
  });
  try {
    const answer = await ipc.invoke('autostart-get');
    if (!answer.success) return;
    input.checked = answer.enabled;
    // Being unsupported comes as a successful answer, so it disables the toggle here; a failed
    // answer has already returned above and leaves it as it was.
    input.disabled = !answer.supported;
    if (!answer.supported) input.closest('label')!.title = '安装版才能设置开机自启';
  } catch (error) {
    console.warn('[settings] 读取开机自启失败:', errorMessage(error));
  }
}
