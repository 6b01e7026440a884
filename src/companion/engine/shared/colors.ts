/** A deep warm brown for every line, instead of black. */
export const INK = '#4B3A2F';
/** Cream white: open eyes, speech bubble, wings. */
export const WHITE = '#FFFDF8';
/** Tears and drops of sweat. */
export const WATER = '#8FC7FF';
