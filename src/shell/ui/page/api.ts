import type { LearningRewardSettings } from '../../store/shared/records';
import type { CelebrateOptions } from './motion/celebrate';
import type { LiftOptions } from './motion/hover-lift';
import type { Layer, LayerOptions } from './motion/layers';
import type { FlipAddOptions, FlipRemoveOptions, StaggerOptions } from './motion/lists';
import type { TickOptions } from './motion/numbers';
import type { PageSwitchOptions } from './motion/page-switch';
import type { CurrentRoute, PagePart, Route } from './pages';

export type { Route } from './pages';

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

declare global {
  interface HTMLElement {
    /** The animation that opens or closes this layer. Whoever shows it in another way stops it first. */
    _motionTl?: { kill(): unknown };
    /** Its exit runs. */
    _motionClosing?: boolean;
  }
}

declare module '../../modules/page/modules' {
  interface Modules {
    Router: {
      navigateTo(module: Route, subModule?: string): void; // only sets the address, the page follows after the current event; subModule may hold "/"
      parseHash(): CurrentRoute;
      getCurrentRoute(): CurrentRoute;
    };
    registerPage(part: PagePart): void;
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
      forceReduce: boolean | null; // overrides the system's preference; null follows it
      readonly isBusy: boolean; // a page switch is running
      pageTo(
        prev: HTMLElement | null | undefined,
        next: HTMLElement | null | undefined,
        dir?: number,
        options?: PageSwitchOptions | (() => void),
      ): void;
      modal(layer: Layer, panel: Layer, contentSel?: string, options?: LayerOptions): void;
      closeModal(layer: Layer, panel: Layer, onDone?: () => void, options?: LayerOptions): void; // opening it again meanwhile cancels onDone
      drawer(layer: Layer, panel: Layer, contentSel?: string): void;
      closeDrawer(layer: Layer, panel: Layer, onDone?: () => void): void;
      confirm(layer: Layer, panel: Layer, iconSel?: string): void;
      toast(type?: ToastType, message?: string, stay?: number): void;
      setSpeed(factor: number): void; // of every animation; 0 is the normal speed
      staggerIn(container: HTMLElement, items: string | HTMLElement[], options?: StaggerOptions): void;
      tickTo(element: HTMLElement | null | undefined, value: number, options?: TickOptions): void;
      completeTask(item: HTMLElement, check?: HTMLElement | null, strike?: HTMLElement | null): void;
      undoTask(item: HTMLElement, check?: HTMLElement | null, strike?: HTMLElement | null): void;
      flipRemove(item: HTMLElement, options?: FlipRemoveOptions): void; // removes the element; onDone runs in any case
      flipAdd(list: HTMLElement, item: HTMLElement, options?: FlipAddOptions): void;
      confetti(item: HTMLElement, anchor: HTMLElement): void;
      checkinCelebrate(overlay: HTMLElement | null | undefined, options?: CelebrateOptions): void; // fill the overlay's texts first
      hoverLift: { (selector: string, options?: LiftOptions): (() => void)[]; unbind(selector: string): void };
      bgmIcon: { init(): void; play(): void; pause(): void }; // drawn into #bgm-record-icon
    };
    Sfx: {
      tick(): void;
      chord(): void;
      soft(): void;
      levelup(): void;
      settings(): { sfxOn: boolean; sfxVolume: number };
      update(patch?: Partial<LearningRewardSettings>): LearningRewardSettings | null; // the one writer of this key: merges and saves; null: failed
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
