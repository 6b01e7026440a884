/** A dot of light on an eye, from the eye's centre; mirrored for the right eye. */
export interface Highlight {
  dx?: number;
  dy?: number;
  r?: number;
  color?: string;
  opacity?: number;
}

/** With it, an eye's outline is the opening between the lids, and a ball moves behind them. */
export interface Pupil {
  socket?: string;
  irisR?: number;
  pupilR?: number;
  irisColor?: string;
  pupilColor?: string;
  highlights?: readonly Highlight[];
}

export interface Blush {
  dx?: number;
  dy?: number;
  rx?: number;
  ry?: number;
  color?: string;
  /** Opacity at full blush. */
  max?: number;
}

export interface Brows {
  w?: number;
  h?: number;
  bend?: number;
  color?: string;
  always?: boolean;
  dx?: number;
  /** Negative is above the face's centre. */
  dyTop?: number;
}

export interface MouthLook {
  w?: number;
  dy?: number;
  color?: string;
}

/** `amp` in board units for "float", in degrees for "swing"; `period` in ms. */
export interface Micro {
  type?: string;
  amp?: number;
  period?: number;
}

export interface Accessory {
  /** "glasses", or "path" when absent. */
  kind?: string;
  layer?: string;
  micro?: Micro;
  strokeWidth?: number;
  fit?: number;
  color?: string;
  glintPeriod?: number;
  d?: string;
  fill?: string;
  stroke?: string;
  opacity?: number;
  seed?: number;
  /** "face" fits the shape onto the face; anything else keeps it in body coordinates. */
  anchor?: string;
  dx?: number;
  dy?: number;
  pivotX?: number;
  pivotY?: number;
  transform?: string;
}

export interface Features {
  blush?: boolean | Blush;
  brows?: boolean | Brows;
  mouth?: boolean | MouthLook;
  accessories?: readonly Accessory[];
}
