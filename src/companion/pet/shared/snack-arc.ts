/** An arc wider than the pet and its nameplate by so much, in px. */
const CLEAR_OF_PET = 32;
const CLEAR_OF_PET_NARROW = 24;
const LEAST_RADIUS = 140;
/** Half of each side's arc, in degrees. */
const SPREAD = 70;
const SPREAD_NARROW = 55;

export interface Place {
  x: number;
  y: number;
}

/**
 * Where the snacks stand around the pet, in px from its middle: the first half from top left down, the others from top
 * right down. `halfHeight` is the pet's, with its nameplate. No snack goes further up or down than `room`.
 */
export function snackPlaces(count: number, halfHeight: number, narrow: boolean, room: number): Place[] {
  const spread = narrow ? SPREAD_NARROW : SPREAD;
  const reach = (halfHeight + (narrow ? CLEAR_OF_PET_NARROW : CLEAR_OF_PET)) / Math.sin(radians(spread));
  const radius = Math.max(LEAST_RADIUS, Math.round(reach));
  const tallness = Math.min(radius, room / Math.sin(radians(spread)));
  const left = Math.ceil(count / 2);
  const step = left > 1 ? (2 * spread) / (left - 1) : 0;
  return Array.from({ length: count }, (_, i) => {
    const angle = radians((i % left) * step - spread);
    const x = Math.round(radius * Math.cos(angle));
    return { x: i < left ? -x : x, y: Math.round(tallness * Math.sin(angle)) };
  });
}

const radians = (degrees: number): number => (degrees * Math.PI) / 180;
