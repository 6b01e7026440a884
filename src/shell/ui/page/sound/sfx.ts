import { recordOf } from '../../../../base/data/shared/objects';
import { publish } from '../../../modules/page/modules';
import { keep } from '../../../store/page/keep';
import { Store } from '../../../store/page/store';
import type { LearningRewardSettings } from '../../../store/shared/records';
import { showToast } from '../toast';

type Kind = 'tick' | 'chord' | 'levelup' | 'soft';

/** Frequency in Hz, start and length in seconds, and loudness as a part of the volume. */
type Tone = readonly [number, number, number, number];

const TONES: Record<Kind, readonly Tone[]> = {
  tick: [[880, 0, 0.12, 0.22]],
  chord: [
    [523.25, 0, 0.38, 0.16],
    [659.25, 0, 0.38, 0.14],
  ],
  levelup: [
    [523.25, 0, 0.22, 0.16],
    [659.25, 0.09, 0.22, 0.16],
    [783.99, 0.18, 0.3, 0.18],
  ],
  soft: [
    [440, 0, 0.3, 0.12],
    [550, 0.12, 0.35, 0.1],
  ],
};
const SILENCE = 0.001;

let audio: AudioContext | null = null;
let hintTried = false;

const stored = (): LearningRewardSettings => recordOf(Store.load('learningRewardSettings'));

function settings(): { sfxOn: boolean; sfxVolume: number } {
  const { sfxOn, sfxVolume } = stored();
  const usable = typeof sfxVolume === 'number' && sfxVolume >= 0 && sfxVolume <= 1;
  return { sfxOn: sfxOn !== false, sfxVolume: usable ? sfxVolume : 0.3 };
}

/** The one writer of these settings: several features keep their fields in the same record. Without a patch it only reads. */
function update(patch?: Partial<LearningRewardSettings>): LearningRewardSettings | null {
  if (!patch) return stored();
  try {
    const merged = { ...stored(), ...patch };
    void keep({ learningRewardSettings: merged });
    return merged;
  } catch {
    return null;
  }
}

/** Sounds of one kind within this time are heard as one: those of many tasks that are finished at once would be a bang. */
const TOGETHER_MS = 50;
const playedAt = new Map<Kind, number>();

/** A sound never breaks the action it goes with. */
function play(kind: Kind): void {
  const now = performance.now();
  if (now - (playedAt.get(kind) ?? -TOGETHER_MS) < TOGETHER_MS) return;
  playedAt.set(kind, now);
  try {
    const { sfxOn, sfxVolume } = settings();
    if (!sfxOn) return;
    playTones(TONES[kind], sfxVolume);
    showHintOnce();
  } catch {
    // Without audio there is nothing to hear.
  }
}

/** Throws where there is no audio. One context serves the page for life: browsers grant about six, later ones are mute. */
export function playTones(tones: readonly Tone[], volume = 1): void {
  if (!audio || audio.state === 'closed') audio = new AudioContext();
  if (audio.state === 'suspended') void audio.resume();
  for (const tone of tones) playTone(audio, tone, volume);
}

function playTone(context: AudioContext, [frequency, start, length, peak]: Tone, volume: number): void {
  const begin = context.currentTime + start;
  const gain = context.createGain();
  gain.gain.setValueAtTime(Math.max(SILENCE, peak * volume), begin);
  gain.gain.exponentialRampToValueAtTime(SILENCE, begin + length);
  gain.connect(context.destination);
  const oscillator = context.createOscillator();
  oscillator.type = 'sine';
  oscillator.frequency.value = frequency;
  oscillator.connect(gain);
  oscillator.start(begin);
  oscillator.stop(begin + length + 0.02);
}

/** Once for each device. */
function showHintOnce(): void {
  if (hintTried) return;
  hintTried = true;
  if (Store.load('sfxHintShown')) return;
  void Store.save('sfxHintShown', true);
  showToast('音效已开启，可在 设置 → 通用 → 学习音效 里关闭', 'info');
}

export const Sfx = {
  play,
  tick: () => play('tick'),
  chord: () => play('chord'),
  soft: () => play('soft'),
  levelup: () => play('levelup'),
  settings,
  update,
};

publish('Sfx', Sfx);
