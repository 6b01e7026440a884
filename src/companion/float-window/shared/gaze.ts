/** The pointer's offset, in pixels, at which the eyes look as far aside as they can. */
export const GAZE_REACH = { x: 600, y: 400 };
