/** A rectangle of a picture, in its own pixels. */
export interface ImagePart {
  x: number;
  y: number;
  width: number;
  height: number;
}

/** Times its width: a screen of a phone. What is longer, and too long to go as it is, goes in pieces. */
const SCREEN = 2.4;
/** Times its width: a longer piece would be too narrow to be read, once it has been made as small as services want it. */
const LONGEST = 3;
/** Of the width. Two pieces share it, so that a line that one cuts is whole in the other. */
const SHARED = 0.08;

/** The pieces in which a picture can still be read when no side of them may be longer than `maxSide`. */
export function readableParts(whole: ImagePart, maxSide: number, room: number): { parts: ImagePart[]; isCut: boolean } {
  const isUpright = whole.height >= whole.width;
  const [length, width] = isUpright ? [whole.height, whole.width] : [whole.width, whole.height];
  if (length <= maxSide || length <= width * SCREEN) return { parts: [whole], isCut: false };
  // Of this length, a piece is made no smaller than its width asks for.
  const count = Math.min(room, Math.ceil(length / Math.max(maxSide, width)));
  const shared = width * SHARED;
  const needed = (length + (count - 1) * shared) / count;
  const longest = Math.max(width * LONGEST, maxSide);
  const piece = Math.ceil(Math.min(needed, longest));
  const parts = Array.from({ length: count }, (_, index): ImagePart => {
    const start = Math.min(Math.round(index * (piece - shared)), length - piece);
    return isUpright ? { ...whole, y: start, height: piece } : { ...whole, x: start, width: piece };
  });
  return { parts, isCut: needed > longest };
}
