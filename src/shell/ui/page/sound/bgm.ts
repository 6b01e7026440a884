/*
 * Plays the tracks of one folder through a single audio element, and lends that element to a focus
 * sound or to rain. `settings.currentIndex` is the user's own choice and is stored, while `loaded`
 * says what the element holds, so the end of a borrow can find the way back. `init` must have the
 * address before the first `load`, which builds the source from it. The element's own events, not
 * the callers, drive the icon and the next track.
 */
import { clamp } from '../../../../base/data/shared/numbers';
import { errorMessage, recordOf } from '../../../../base/data/shared/objects';
import { byId, el } from '../../../../base/dom/page/elements';
import { bridge } from '../../../bridge/page/bridge';
import { modules, publish } from '../../../modules/page/modules';
import { keep } from '../../../store/page/keep';
import { Store } from '../../../store/page/store';
import type { BgmSettings } from '../../../store/shared/records';
import { bindBgmPanel, drawBgmPanel, isBgmPanelOpen } from './bgm-panel';

interface Track {
  file: string;
  title: string;
}

/** The pomodoro borrows the player; the end of a borrow gives the user's track back. */
type Borrow = { by: 'focus'; wasPlaying: boolean; touched: boolean } | { by: 'rain' };

const RAIN = '听雨';
/** The user has paused the music: it stays so until the application is started again. */
const PAUSED = 'bgmPaused';
/** Borrowed sounds stay in the background, at this part of the user's volume. */
const BORROWED_VOLUME = 0.5;

const audio = byId('bgm-audio', HTMLAudioElement) ?? el('audio', { id: 'bgm-audio', preload: 'auto' });
let settings: Required<BgmSettings> = { autoPlay: true, volume: 0.5, currentIndex: 0 };
/** What stands before a track's name in its address. */
let address = '';
let tracks: Track[] = [];
/** The track in the audio element: the user's, or a borrowed one. */
let loaded = 0;
let borrow: Borrow | null = null;

/**
 * Each field falls back by itself: a stored volume of 1.5 becomes 0.5, while 0 is valid and stays.
 * Whether the index has a track is settled later, by `listTracks`.
 */
function readSettings(): Required<BgmSettings> {
  const { autoPlay, volume, currentIndex } = recordOf(Store.load('bgmSettings'));
  return {
    autoPlay: typeof autoPlay === 'boolean' ? autoPlay : true,
    volume: typeof volume === 'number' && volume >= 0 && volume <= 1 ? volume : 0.5,
    currentIndex: Number.isInteger(currentIndex) && Number(currentIndex) >= 0 ? Number(currentIndex) : 0,
  };
}

/**
 * The whole record is handed to `keep`, not the patch alone. Callers can read the new `settings`
 * at once, without waiting for the storage.
 */
function change(patch: BgmSettings): void {
  settings = { ...settings, ...patch };
  void keep({ bgmSettings: settings });
}

async function listTracks(): Promise<void> {
  let files: string[] = [];
  try {
    files = (await bridge?.ipc.invoke('bgm-list-tracks')) ?? [];
  } catch (error) {
    // A failed listing goes on as an empty folder: both indexes become 0, and that 0 is stored.
    console.warn('[BGM] 扫描目录失败:', errorMessage(error));
  }
  // Files that came or went before a track move its place.
  const placeOf = (index: number): number => {
    // Looks the old name up in the new list: with a, b, c and `loaded` 2, a folder that now holds
    // b, c gives 1. On the first call there are no old names, so a stored index stays if it is
    // within the list.
    const place = files.indexOf(tracks[index]?.file ?? '');
    if (place >= 0) return place;
    return index < files.length ? index : 0;
  };
  // Has to be asked before `loaded` and `tracks` change, as both still belong to the old list
  // here.
  const isGone = tracks[loaded] !== undefined && !files.includes(tracks[loaded].file);
  loaded = placeOf(loaded);
  change({ currentIndex: placeOf(settings.currentIndex) });
  tracks = files.map((file) => ({ file, title: file.replace(/\.mp3$/i, '') }));
  // During a borrow the element is left alone; `takeBack` loads the user's track afterwards.
  if (isGone && !borrow) goOnWith(settings.currentIndex);
}

/** The track that plays was removed from the folder. */
function goOnWith(index: number): void {
  // Read before `load`, which puts the element into the paused state.
  const wasPlaying = !audio.paused;
  load(index);
  if (wasPlaying && tracks[index]) start();
}

/**
 * Leaves the element paused, so whoever wants sound calls `start` next. An index without a track,
 * such as 0 in an empty list, takes the source away, by which `play` sees that there is nothing to
 * play.
 */
function load(index: number, volume = settings.volume): void {
  loaded = index;
  const track = tracks[index];
  // Encoded because a "#" or "?" in a file name would end the path: "a #1.mp3" becomes
  // "a%20%231.mp3".
  if (track) audio.src = address + encodeURIComponent(track.file);
  else audio.removeAttribute('src');
  audio.volume = volume;
  audio.load();
  drawBgmPanel();
}

function start(what = '播放'): void {
  audio.play().catch((error) => {
    // Another track was loaded before this one began.
    if (error instanceof DOMException && error.name === 'AbortError') return;
    console.warn(`[BGM] ${what}被阻止:`, errorMessage(error));
  });
}

/** After the user used the player, the end of a soundscape leaves it silent. */
function touch(): void {
  if (borrow?.by === 'focus') borrow.touched = true;
}

function play(): void {
  touch();
  sessionStorage.removeItem(PAUSED);
  if (!audio.hasAttribute('src')) load(settings.currentIndex);
  if (!audio.hasAttribute('src')) return;
  // Brings a borrowed sound, which began at half, up to the user's full volume.
  audio.volume = settings.volume;
  start();
}

function pause(): void {
  touch();
  sessionStorage.setItem(PAUSED, '1');
  audio.pause();
}

function toggle(): void {
  if (audio.paused) play();
  else pause();
}

function playTrack(index: number): void {
  if (!tracks[index]) return;
  change({ currentIndex: index });
  load(index);
  play();
}

/**
 * Wraps at both ends: of 3 tracks, 2 is followed by 0, and 0 is preceded by 2. In an empty list
 * the remainder is NaN, which `playTrack` ignores.
 */
const nextTrack = (): void => playTrack((loaded + 1) % tracks.length);
const prevTrack = (): void => playTrack((loaded - 1 + tracks.length) % tracks.length);

function setVolume(volume: number): void {
  touch();
  change({ volume: clamp(volume, 0, 1) });
  audio.volume = settings.volume;
  drawBgmPanel();
}

/**
 * Leaves `currentIndex` as it is, for `takeBack` to return to. Callers check `hasTrack` first,
 * since a missing title would give index -1. At a user volume of 0.5 the sound plays at 0.25.
 */
function lend(to: Borrow, title: string, what: string): void {
  borrow = to;
  load(
    tracks.findIndex((track) => track.title === title),
    settings.volume * BORROWED_VOLUME,
  );
  start(what);
}

/**
 * The user's track begins anew, as loading resets its position. Only a focus borrow can resume:
 * rain is lent when nothing plays.
 */
function takeBack(): void {
  const resume = borrow?.by === 'focus' && borrow.wasPlaying && !borrow.touched;
  borrow = null;
  audio.pause();
  load(settings.currentIndex);
  if (resume) start();
}

const hasTrack = (title: string): boolean => tracks.some((track) => track.title === title);

/** `end` gives the user their own music back. */
function focusScape(op: string, title = ''): void {
  if (op !== 'begin') {
    if (borrow?.by === 'focus') takeBack();
    return;
  }
  if (!hasTrack(title)) return;
  // Ends the earlier borrow first, so that `wasPlaying` below tells of the user's music and not of
  // the borrowed sound.
  if (borrow) takeBack();
  lend({ by: 'focus', wasPlaying: !audio.paused, touched: false }, title, '音景播放');
}

function restRain(op: string): void {
  if (op !== 'begin') {
    if (borrow?.by === 'rain') takeBack();
    return;
  }
  if (!borrow && audio.paused && hasTrack(RAIN)) lend({ by: 'rain' }, RAIN, '雨声播放');
}

function followPlayback(): void {
  if (audio.paused) modules.Motion?.bgmIcon.pause();
  else modules.Motion?.bgmIcon.play();
  drawBgmPanel();
}

function bindAudio(): void {
  audio.addEventListener('play', followPlayback);
  audio.addEventListener('pause', followPlayback);
  audio.addEventListener('timeupdate', () => isBgmPanelOpen() && drawBgmPanel());
  audio.addEventListener('error', () => console.warn('[BGM] 播放出错:', audio.currentSrc, audio.error?.message));
  audio.addEventListener('ended', () => {
    // A borrowed sound repeats until it is taken back; the user's own tracks move on.
    if (!borrow) return nextTrack();
    audio.currentTime = 0;
    start('循环续播');
  });
  if (!audio.isConnected) document.body.append(audio);
}

async function init(): Promise<void> {
  settings = readSettings();
  loaded = settings.currentIndex;
  bindAudio();
  bindBgmPanel({
    audio,
    // A function, because `tracks` and `loaded` are replaced over time and the panel needs their
    // present values.
    state: () => ({ tracks, loaded, volume: settings.volume }),
    listTracks,
    playTrack,
    nextTrack,
    prevTrack,
    toggle,
    setVolume,
  });
  address = (await bridge?.ipc.invoke('bgm-address')) ?? '';
  await listTracks();
  load(settings.currentIndex);
  if (settings.autoPlay && tracks.length > 0 && !sessionStorage.getItem(PAUSED)) play();
  const title = tracks[loaded]?.title ?? '无';
  console.info('[BGM] 初始化 | autoPlay:', settings.autoPlay, '| 曲目数:', tracks.length, '| 当前:', title);
}

export const BgmModule = {
  init,
  play,
  pause,
  toggle,
  nextTrack,
  prevTrack,
  setVolume,
  // Starts or stops nothing now; `init` reads it at the next load of the page.
  setAutoPlay: (on: boolean): void => change({ autoPlay: Boolean(on) }),
  isAutoPlay: (): boolean => settings.autoPlay,
  focusScape,
  restRain,
  isRainActive: (): boolean => borrow?.by === 'rain',
};

publish('BgmModule', BgmModule);
