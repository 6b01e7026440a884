import type { LearningRewardSettings } from '../../../shell/store/shared/records';

export type Route =
  | 'welcome'
  | 'ai'
  | 'agent'
  | 'pet'
  | 'calendar'
  | 'memo'
  | 'finance'
  | 'study'
  | 'knowledge'
  | 'stickynotes'
  | 'challenge'
  | 'workmode'
  | 'exercise'
  | 'settings';
export type ToastType = 'success' | 'error' | 'info' | 'warning';
export interface ImageLimits {
  maxCount: number;
  maxSide: number;
  maxBytes: number;
  maxRawBytes: number;
} // 4, 1568 px, 2 MiB, 10 MiB
export interface CompressedImage {
  dataUrl: string;
  mediaType: 'image/jpeg';
  width: number;
  height: number;
  sizeBytes: number;
}

declare module '../../../shell/start/page/modules' {
  interface Modules {
    Router: { navigateTo(module: Route, subModule?: string): void }; // only sets the address, the page follows after the current event; subModule may hold "/"
    initRouter(): void;
    syncNavPill(animate: boolean): void;
    showToast(message: string, type?: ToastType, duration?: number): void; // type: success
    showToast(message: string, duration: number): void; // type: info
    showConfirm(message: string, title?: string): Promise<boolean>; // false also when dismissed
    showAlert(message: string, title?: string): Promise<void>;
    showPrompt(title?: string, value?: string, placeholder?: string, description?: string): Promise<string | null>; // trimmed, may be ""; null: cancelled
    _animOpen(dialog: HTMLElement, cascade?: string): void; // cascade: selector of contents that enter one by one
    _animClose(dialog: HTMLElement, done?: () => void): void;
    _setModalJustOpened(): void; // call right after a click opened a dialog or popup: for 300 ms no click closes it
    popupAt(popup: HTMLElement, event: MouseEvent): void; // places it at the pointer, doesn't show it
    initGlobalContextMenu(): void;
    safeMarkdownRender(text: string, options?: { breaks?: boolean }): string; // the only way from model text to markup
    escapeHtmlText(text: string): string; // also for double-quoted attributes
    getWelcomePhrases(): string[];
    startWelcomeTypewriter(
      title: HTMLElement,
      phrases: string[],
      options?: { typeSpeed?: number; deleteSpeed?: number; holdDuration?: number },
    ): () => void; // gives its stopper
    stopWelcomeTypewriter(title: HTMLElement): void;
    ImageUtils: {
      IMAGE_LIMITS: ImageLimits;
      ingestImageFiles(
        files: Iterable<File>,
        options?: { currentCount?: number; limits?: ImageLimits; toast?: (message: string) => void },
      ): Promise<{
        accepted: CompressedImage[];
        rejected: number;
        oversized: number;
        reason: 'ok' | 'no_images' | 'all_oversized' | 'queue_full';
      }>; // tells the user through toast
      compressImageFile(file: File, limits?: ImageLimits): Promise<CompressedImage>; // rejects with a Chinese message
      readFileAsDataURL(file: File): Promise<string>; // rejects likewise
      loadImageFromDataURL(dataUrl: string): Promise<HTMLImageElement>; // rejects likewise
      buildVisionContentBlocks(images: { dataUrl: string }[], prompt: string, isAnthropic: boolean): object[]; // text first, then at most 4 images; leaves out invalid ones
    };
    Motion: {
      // durations in seconds
      readonly reduce: boolean; // reduced motion: set values without animating
      staggerIn(
        container: HTMLElement,
        items: string | HTMLElement[],
        options?: { y?: number | false; stagger?: number; duration?: number },
      ): void;
      tickTo(
        element: HTMLElement,
        value: number,
        options?: { prefix?: string; suffix?: string; decimals?: number; duration?: number },
      ): void;
      completeTask(item: HTMLElement, check?: HTMLElement | null, strike?: HTMLElement | null): void;
      flipRemove(item: HTMLElement, options?: { siblingSel?: string; onDone?: () => void }): void; // removes the element
      confetti(item: HTMLElement, anchor: HTMLElement): void;
      checkinCelebrate(
        overlay: HTMLElement,
        options?: { type?: 'confetti' | 'bubble' | 'glow'; colors?: string[]; count?: number; hold?: number },
      ): void; // fill the overlay's texts first
    };
    Sfx: {
      tick(): void;
      chord(): void;
      soft(): void;
      levelup(): void;
      settings(): { sfxOn: boolean; sfxVolume: number };
      update(patch: Partial<LearningRewardSettings>): LearningRewardSettings | null; // the one writer of this key: merges and saves; null: failed
    };
    BgmModule: {
      init(): Promise<void>;
      isAutoPlay(): boolean;
      setAutoPlay(on: boolean): void;
      focusScape(op: 'begin' | 'end', title?: string): void; // end gives the user's music back
      restRain(op: 'begin' | 'end'): void;
    };
  }
}
