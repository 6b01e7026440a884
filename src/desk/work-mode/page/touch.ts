/** On a touch screen there are no paths of local files, and the "⋯" of a card is all that opens its menu. */
export const IS_COARSE = matchMedia('(pointer: coarse)').matches;
