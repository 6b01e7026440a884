export type Channel = 'squashX' | 'squashY' | 'tilt' | 'y' | 'yaw' | 'pitch';

interface Spring {
  x: number;
  v: number;
  t: number;
}

interface ChannelRules {
  rest: number;
  /** Seconds of the main swing. */
  T: number;
}

/**
 * How the body moves: scale, degrees, drawing units downwards, and two turns of the head from -1 to 1
 * (yaw to the drawing's right, pitch downwards).
 */
const CHANNELS: Record<Channel, ChannelRules> = {
  squashX: { rest: 1, T: 0.12 },
  squashY: { rest: 1, T: 0.12 },
  tilt: { rest: 0, T: 0.22 },
  y: { rest: 0, T: 0.14 },
  yaw: { rest: 0, T: 0.18 },
  pitch: { rest: 0, T: 0.16 },
};

const CHANNEL_NAMES = Object.keys(CHANNELS) as Channel[];

/** Slightly under-damped: the small bounce of a hand-drawn move. */
const DAMPING = 0.82;

const spring = (x: number): Spring => ({ x, v: 0, t: x });

function springStep(h: number, x: number, v: number, target: number, T: number): { x: number; v: number } {
  const omega = 3.2 / Math.max(0.08, T);
  const a = -omega * omega * (x - target) - 2 * DAMPING * omega * v;
  return { x: x + v * h, v: v + a * h };
}

export class Springs {
  private readonly all = Object.fromEntries(CHANNEL_NAMES.map((name) => [name, spring(CHANNELS[name].rest)])) as Record<
    Channel,
    Spring
  >;

  at(channel: Channel): number {
    return this.all[channel].x;
  }

  /** Channels that aren't named go back to rest. */
  aim(targets: Partial<Record<Channel, number>>): void {
    for (const name of CHANNEL_NAMES) this.all[name].t = targets[name] ?? CHANNELS[name].rest;
  }

  /** Long frames go in two halves, so that the springs stay stable. */
  advance(dt: number): void {
    const parts = dt > 0.034 ? 2 : 1;
    for (const name of CHANNEL_NAMES) {
      const one = this.all[name];
      for (let i = 0; i < parts; i++) Object.assign(one, springStep(dt / parts, one.x, one.v, one.t, CHANNELS[name].T));
    }
  }
}
