/*
 * Shows the music player in a panel that is drawn whole from the player's state each time.
 * `bindBgmPanel` has to come first, as it sets the `player` that all the rest reads. A press on
 * the navbar button opens the panel, which loads the list of tracks before it draws, or closes it.
 * The controls only call the player; what they change shows at the next `drawBgmPanel`, which does
 * nothing while the panel is hidden.
 */
import { html, nothing, render } from 'lit-html';
import { live } from 'lit-html/directives/live.js';
import type { Dispose } from '../../../../base/data/shared/disposers';
import { twoDigits } from '../../../../base/data/shared/numbers';
import { errorMessage } from '../../../../base/data/shared/objects';
import { byId, el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../bridge/page/bridge';
import { watchPopup } from '../popups';

/** What the panel shows of the player, and does with it. */
interface Player {
  audio: HTMLAudioElement;
  /**
   * `loaded` is an index into `tracks`, and `volume` goes from 0 to 1.
   */
  state(): { tracks: readonly { title: string }[]; loaded: number; volume: number };
  listTracks(): Promise<void>;
  playTrack(index: number): void;
  /**
   * This, `prevTrack` and `toggle` are handed to the template as bare functions, so they can't
   * count on `this` being the player.
   */
  nextTrack(): void;
  prevTrack(): void;
  toggle(): void;
  setVolume(volume: number): void;
}

/**
 * Made once and kept out of the document until it is first opened. Its `hidden` is the only record
 * of whether it is open.
 */
const panel = el('section', { id: 'bgm-panel', class: 'bgm-panel', 'aria-label': '背景音乐', hidden: true });
let player: Player;
/**
 * Ends the watch that `open` has put on the panel.
 */
let forget: Dispose | undefined;

export const isBgmPanelOpen = (): boolean => !panel.hidden;

/**
 * Meant for one call: each further one would add another listener to the button, and a single
 * press would then be answered twice.
 */
export function bindBgmPanel(shown: Player): void {
  player = shown;
  opener()?.addEventListener('click', async ({ detail }) => {
    if (!panel.hidden) return close();
    await open();
    // Opened from the keyboard, which goes on inside.
    if (detail === 0) panel.querySelector<HTMLElement>('.bgm-play')?.focus();
  });
}

const opener = (): HTMLElement | null => byId('navbar-bgm-btn');

async function open(): Promise<void> {
  // Awaited first, so that the first drawing has the tracks. If it fails, the panel stays closed.
  await player.listTracks();
  if (!panel.isConnected) document.body.append(panel);
  // Has to come before the drawing, which a hidden panel skips.
  panel.hidden = false;
  // Two quick presses can both get here while the list loads; the first watch ends before the
  // second begins.
  forget?.();
  forget = watchPopup(panel, close, opener());
  drawBgmPanel();
  // The entry exists only once the list is drawn. With fewer than two tracks there is no list, and
  // nothing scrolls.
  panel.querySelector('.bgm-playlist > .active')?.scrollIntoView({ block: 'nearest' });
}

function close(): void {
  forget?.();
  // Asked before the panel is hidden, since a hidden element can't keep the focus. If the user is
  // elsewhere already, the focus stays there.
  if (panel.contains(document.activeElement)) opener()?.focus();
  panel.hidden = true;
}

function openFolder(): void {
  // Without a bridge the whole chain is skipped, `catch` included.
  bridge?.ipc.invoke('open-bgm-folder').catch((error) => console.warn('[BGM] 打开文件夹失败:', errorMessage(error)));
}

/** Minutes and seconds; "0:00" while no duration is known. */
function clockText(seconds: number): string {
  // The duration of an audio element is NaN until its metadata is loaded, and infinite for a
  // stream without an end.
  if (!Number.isFinite(seconds)) return '0:00';
  // 125.7 seconds give 2 minutes and 5 seconds, "2:05".
  return `${Math.floor(seconds / 60)}:${twoDigits(Math.floor(seconds % 60))}`;
}

const numberOf = (event: Event): number => (event.target as HTMLInputElement).valueAsNumber;

export function drawBgmPanel(): void {
  if (panel.hidden) return;
  const { tracks, loaded, volume } = player.state();
  const content = html`
    <header>
      <h2>知音</h2>
      <button class="icon-btn btn-sm" type="button" title="关闭" aria-label="关闭" @click=${close}>
        <svg class="icon"><use href="#i-x"></use></svg>
      </button>
    </header>
    <p id="bgm-track-name">${tracks[loaded]?.title ?? '（无 BGM 文件）'}</p>
    ${progressRow()} ${volumeRow(Math.round(volume * 100))} ${buttonRow()}
    ${tracks.length > 1 ? playlist(tracks, loaded) : nothing}
    <footer>
      <button class="btn btn-sm" type="button" @click=${openFolder}>打开 BGM 文件夹</button>
      <p class="hint">将 MP3 文件放入此文件夹即可自动识别</p>
    </footer>
  `;
  // lit-html changes only what differs from the last drawing, so the elements stay, and with them
  // the focus and a slider that is being dragged.
  render(content, panel);
}

function progressRow() {
  const { audio } = player;
  const known = Number.isFinite(audio.duration);
  const seek = (event: Event): void => {
    // Without a known duration the slider ends at 0, and its value says nothing about a place in
    // the track.
    if (known) audio.currentTime = numberOf(event);
  };
  // The user's drag changes the slider's value behind the template's back; `live` compares with
  // what really stands there, not with what was drawn last. At 30 of 120 seconds, `--fill` is 25%.
  return html`
    <div class="bgm-slider">
      <span>${clockText(known ? audio.currentTime : Number.NaN)}</span>
      <input
        type="range"
        aria-label="播放进度"
        min="0"
        step="0.5"
        max=${known ? audio.duration : 0}
        style="--fill: ${known ? (audio.currentTime / audio.duration) * 100 : 0}%"
        .value=${live(String(known ? audio.currentTime : 0))}
        @input=${seek}
      />
      <span>${clockText(audio.duration)}</span>
    </div>
  `;
}

/**
 * The slider counts in whole percent, the player in fractions: 0.35 is drawn as 35, and 35 goes
 * back as 0.35.
 */
function volumeRow(percent: number) {
  return html`
    <div class="bgm-slider">
      <svg class="icon"><use href="#i-volume-1"></use></svg>
      <input
        type="range"
        aria-label="音量"
        min="0"
        max="100"
        style="--fill: ${percent}%"
        .value=${live(String(percent))}
        @input=${(event: Event) => player.setVolume(numberOf(event) / 100)}
      />
      <span>${percent}%</span>
    </div>
  `;
}

/**
 * Read from the audio element itself at each drawing, so the icon follows it even when something
 * else has paused it.
 */
function buttonRow() {
  const playing = !player.audio.paused;
  return html`
    <div class="bgm-buttons">
      <button class="icon-btn" type="button" data-quick title="上一首" aria-label="上一首" @click=${player.prevTrack}>
        <svg class="icon"><use href="#i-skip-back"></use></svg>
      </button>
      <button
        class=${`icon-btn bgm-play${playing ? ' breathing' : ''}`}
        type="button"
        title="播放/暂停"
        aria-label="播放/暂停"
        @click=${player.toggle}
      >
        <svg class="icon"><use href=${playing ? '#i-pause' : '#i-play'}></use></svg>
      </button>
      <button class="icon-btn" type="button" data-quick title="下一首" aria-label="下一首" @click=${player.nextTrack}>
        <svg class="icon"><use href="#i-skip-forward"></use></svg>
      </button>
    </div>
  `;
}

/**
 * The index of an entry is its place in `tracks`, which is what `playTrack` takes. The dot is
 * hidden from screen readers, as `aria-current` tells them the same.
 */
function playlist(tracks: readonly { title: string }[], loaded: number) {
  return html`
    <h3>播放列表</h3>
    <div class="bgm-playlist">
      ${tracks.map(
        ({ title }, index) => html`
          <button
            class=${`side-item${index === loaded ? ' active' : ''}`}
            type="button"
            aria-current=${index === loaded}
            @click=${() => player.playTrack(index)}
          >
            <span aria-hidden="true">${index === loaded ? '●' : '○'}</span><span class="grow">${title}</span>
          </button>
        `,
      )}
    </div>
  `;
}
