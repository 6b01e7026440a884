import { DAY_MS } from '../../../base/data/shared/dates';
import type { Ms, TrashClock } from '../../store/shared/records';

/** So long what was deleted stays. */
export const KEPT_MS = 30 * DAY_MS;

/** When a date has leapt since the last use, the clock may be wrong: then nothing that is old goes for another 30 days. */
export const nothingGoesBefore = ({ usedAt, keptUntil }: TrashClock, now: Ms): Ms =>
  Math.abs(now - usedAt) > KEPT_MS ? now + KEPT_MS : keptUntil;
