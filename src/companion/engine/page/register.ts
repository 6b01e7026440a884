/*
 * Puts the main window's characters into service. The engine is registered first, then the avatar
 * functions are published as one module object and tied to the events of the document and the
 * Store. The welcome character and the model state wait for store-ready, because both read their
 * settings from the Store.
 */
import { publish } from '../../../shell/modules/page/modules';
import { Store } from '../../../shell/store/page/store';
import {
  celebrate,
  createNamed,
  endNamed,
  followLook,
  followPointer,
  instances,
  refreshVisibility,
  setEmotion,
  setStageVariant,
  showIn,
} from './avatars';
import { registerEngine } from './engine';
import { onAIReply, setEmotionForAI, setEmotionForTag, showModelState } from './reply-emotions';
import { showSpeech } from './speech-line';
import { createWelcome } from './welcome';

export const LorwenAvatar = {
  setEmotionForAI,
  setEmotionForTag,
  onAIReply,
  setEmotion,
  createNamed,
  endNamed,
  showIn,
  _instances: instances,
  refreshVisibility,
  setStageVariant,
  celebrate,
  showSpeech,
};

/** The engine, and the main window's own characters. */
export function registerCompanion(): void {
  registerEngine();
  publish('LorwenAvatar', LorwenAvatar);
  // Passive promises the browser that followPointer will not cancel the event.
  document.addEventListener('mousemove', followPointer, { passive: true });
  document.addEventListener('visibilitychange', refreshVisibility);
  Store.on('petAppearance', followLook);
  document.addEventListener('store-ready', () => {
    createWelcome();
    showModelState();
  });
}
