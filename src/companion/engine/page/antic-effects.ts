import type { FX } from './effects';

interface Stream {
  /** Streams of one key wait for each other. */
  key: string;
  /** Seconds between two emissions. */
  every: number;
  emit(fx: FX, step: number): void;
}

const STREAMS = new Map<string, Stream>(
  Object.entries({
    nod: { key: 'speed', every: 0.15, emit: (fx) => fx.speedLines('v') },
    shake: { key: 'speed', every: 0.15, emit: (fx) => fx.speedLines('h') },
    dash: { key: 'speed', every: 0.12, emit: (fx) => fx.speedLines('h') },
    think: { key: 'think', every: 0.42, emit: (fx, step) => fx.thoughtBubble(step) },
    cry: { key: 'cry', every: 0.3, emit: (fx) => fx.tears() },
    laugh: { key: 'laugh', every: 0.26, emit: (fx, step) => fx.hahas(step) },
    sing: { key: 'sing', every: 0.4, emit: (fx) => fx.notes() },
    shiver: { key: 'shiver', every: 0.15, emit: (fx) => fx.shiverLines() },
    whirl: { key: 'whirl', every: 0.3, emit: (fx, step) => fx.orbitStar(step) },
  } satisfies Record<string, Stream>),
);

/** What flies around a character while it plays an antic. */
export class AnticEffects {
  private readonly emitted = new Map<string, { at: number; step: number }>();

  /** Once, at the antic's start. */
  begin(fx: FX, name: string, sign: number | null): void {
    if (name === 'tilt') fx.questionMark(sign ?? 1);
    else if (name === 'pat') fx.heartPop();
    else if (name === 'greet') fx.hi();
  }

  /** On every frame; `name` is the running antic's. */
  go(fx: FX, name: string | undefined, now: number): void {
    // Every chain of thought begins with its smallest bubble.
    if (name !== 'think') this.emitted.delete('think');
    const stream = name && STREAMS.get(name);
    if (!stream) return;
    const { at, step } = this.emitted.get(stream.key) ?? { at: -1, step: 0 };
    if (now - at <= stream.every) return;
    this.emitted.set(stream.key, { at: now, step: step + 1 });
    stream.emit(fx, step + 1);
  }
}
