/*
 * Blends colours by reading hex text into three channel numbers, mixing those, and writing them
 * back as lowercase six-digit hex. Unreadable input doesn't throw: each exported function then
 * hands back one of its own arguments.
 */
import { isHexColor } from '../../../base/data/shared/colors';
import { clamp } from '../../../base/data/shared/numbers';

type Channels = [red: number, green: number, blue: number];

/** The "#" may be missing. */
function readHex(color: unknown): Channels | null {
  const digits = String(color).replace(/^#/, '');
  if (!isHexColor(`#${digits}`)) return null;
  // The short form doubles each digit: "abc" is read as "aabbcc".
  const wide = digits.length === 3 ? digits.replace(/./g, '$&$&') : digits;
  return [0, 2, 4].map((at) => Number.parseInt(wide.slice(at, at + 2), 16)) as Channels;
}

function writeHex(channels: number[]): string {
  // Rounds before it clamps, so 127.5 becomes 128 and is written "80".
  const byte = (value: number): string => clamp(Math.round(value), 0, 255).toString(16).padStart(2, '0');
  return `#${channels.map(byte).join('')}`;
}

export function lerpColor(from: string, to: string, t: number): string {
  if (from === to) return to;
  const [start, end] = [readHex(from), readHex(to)];
  return start && end ? writeHex(start.map((value, i) => value + (end[i]! - value) * t)) : to;
}

/** Towards black for a negative amount, else towards white; -1 and 1 reach it. */
export function shade(color: string, amount: number): string {
  // For -0.6 a channel of 255 becomes 255 + (0 - 255) * 0.6 = 102, hex 66.
  const goal = amount < 0 ? 0 : 255;
  const channels = readHex(color);
  return channels ? writeHex(channels.map((value) => value + (goal - value) * Math.abs(amount))) : color;
}
