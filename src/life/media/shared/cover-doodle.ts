/*
 * Turns a key and a media type into the paths of a small picture that looks drawn by hand.
 * drawDoodle seeds one random generator from the key, lets one of the type's two bodies draw into
 * a Pen, and may then add sparks with the same Pen. Choices and wobbles take their numbers from
 * that generator in turn, so an added, dropped or moved call changes the doodles of existing keys.
 * Sparks come after the body, so the body's shapes are the same with and without them.
 */
import type { Random } from '../../../base/data/shared/ids';
import { hash, rng } from '../../../base/data/shared/random';
import {
  arc,
  ellipseFill,
  ellipseStroke,
  jitter,
  line,
  type Point,
  smoothClosed,
  smoothOpen,
} from '../../../companion/engine/shared/sketch';
import type { MediaType } from './collection';

/** A path in a space of 120 by 160 units; without a width it is filled. */
export interface DoodlePath {
  d: string;
  width?: number;
}

interface CoverDoodle {
  body: DoodlePath[];
  /** Degrees by which the body is turned about (60, 74). */
  tilt: number;
  /**
   * Not turned with the body, so that they stay in the zones chosen for them.
   */
  sparks: DoodlePath[];
}

/**
 * Affects widths only, never shapes: a stroke of 2.3 becomes 4.1.
 */
const SIMPLE_SCALE = 1.8;

/** Collects strokes. Every call draws its random numbers in order, so the order of the calls belongs to the picture. */
class Pen {
  paths: DoodlePath[] = [];
  tilt = 0;

  constructor(
    readonly rand: Random,
    private readonly scale: number,
  ) {}

  /**
   * An empty path is left out. The width is rounded to a tenth after scaling: 1.7 times 1.8 is
   * 3.06 and gives 3.1.
   */
  stroke(d: string, width: number): void {
    if (d) this.paths.push({ d, width: Math.round(width * this.scale * 10) / 10 });
  }

  fill(d: string): void {
    if (d) this.paths.push({ d });
  }

  line(from: Point, to: Point, w: number, over: number, width: number): void {
    this.stroke(line(...from, ...to, this.rand, { w, over }), width);
  }

  /**
   * Returns the path instead of adding it, so that the caller can stroke it, as for a page, or
   * fill it, as for the beam of the notes.
   */
  closed(points: Point[], wobble: number): string {
    return smoothClosed(jitter(points, this.rand, wobble));
  }

  open(points: Point[], wobble: number, width: number): void {
    this.stroke(smoothOpen(jitter(points, this.rand, wobble)), width);
  }

  /** With the middles of its sides: four corners alone smooth into an oval. */
  rect([x0, y0]: Point, [x1, y1]: Point, wobble: number, width: number): void {
    const mx = (x0 + x1) / 2;
    const my = (y0 + y1) / 2;
    const points: Point[] = [
      [x0, y0],
      [mx, y0],
      [x1, y0],
      [x1, my],
      [x1, y1],
      [mx, y1],
      [x0, y1],
      [x0, my],
    ];
    this.stroke(this.closed(points, wobble), width);
  }

  /**
   * Filling and outline take their own random numbers, so their edges don't match exactly.
   */
  noteHead(center: Point, rx: number, ry: number, width: number): void {
    this.fill(ellipseFill(...center, rx, ry, this.rand, { w: 0.02, n: 12 }));
    this.stroke(ellipseStroke(...center, rx, ry, this.rand, { w: 0.03 }), width);
  }

  /** Straight-edged: round holes don't read as film. */
  sprocketHole(cx: number, cy: number): void {
    // Moves the hole by at most 0.7 units each way; its size stays 6.6 by 5.
    const x = cx + (this.rand() - 0.5) * 1.4;
    const y = cy + (this.rand() - 0.5) * 1.4;
    const [left, right, top, bottom] = [x - 3.3, x + 3.3, y - 2.5, y + 2.5].map((value) => value.toFixed(1));
    this.fill(`M${left} ${top}L${right} ${top}L${right} ${bottom}L${left} ${bottom}Z`);
  }
}

function openBook(pen: Pen): void {
  const left: Point[] = [
    [60, 48],
    [50, 42.5],
    [38, 40.5],
    [26, 42],
    [21.5, 46],
    [21.5, 73],
    [26, 76.5],
    [40, 78.5],
    [52, 80],
    [60, 84],
  ];
  pen.stroke(pen.closed(left, 1.1), 2.3);
  // The right page is the left one mirrored about x = 60, so 21.5 becomes 98.5. Both begin and end
  // on that line and meet at the spine, but each gets a wobble of its own.
  pen.stroke(
    pen.closed(
      left.map(([x, y]) => [120 - x, y]),
      1.1,
    ),
    2.3,
  );
  pen.line([60, 49], [60, 83], 1.4, 0.3, 2);
  pen.line([28, 53], [54, 55], 1.2, 0.7, 1.7);
  pen.line([28, 60.5], [49, 62], 1.2, 0.7, 1.7);
  pen.line([66, 55], [92, 53], 1.2, 0.7, 1.7);
  pen.line([71, 62], [92, 60.5], 1.2, 0.7, 1.7);
}

/**
 * Three books of the same height, pushed sideways against each other: their left edges are at 30,
 * 25 and 31.
 */
function stackOfBooks(pen: Pen): void {
  pen.rect([30, 47], [94, 59], 1, 2.3);
  pen.line([38, 49], [39.5, 57], 1, 0.2, 1.6);
  pen.rect([25, 59.5], [89, 71.5], 1, 2.3);
  pen.rect([31, 72], [95, 84], 1, 2.3);
  pen.line([40, 74], [41.5, 82], 1, 0.2, 1.6);
  const ribbon: Point[] = [
    [63, 47.5],
    [61, 39],
    [66, 44],
    [71, 38],
  ];
  pen.open(ribbon, 0.8, 1.8);
}

function filmStrip(pen: Pen): void {
  pen.tilt = -7;
  pen.rect([24, 58], [96, 90], 1.1, 2.3);
  // The holes stand 12.6 apart, from x = 30.5 to 93.5, in rows at 65 and 83. Even when moved they
  // end at 68.2 and begin at 79.8, which leaves room for the frames from 69.5 to 79.
  for (let i = 0; i < 6; i++) {
    pen.sprocketHole(30.5 + 12.6 * i, 65);
    pen.sprocketHole(30.5 + 12.6 * i, 83);
  }
  pen.rect([34, 69.5], [56, 79], 0.6, 1.7);
  pen.rect([64, 69.5], [86, 79], 0.6, 1.7);
}

function clapperboard(pen: Pen): void {
  pen.rect([32, 66], [88, 94], 1.1, 2.3);
  pen.rect([30, 52], [90, 63], 1, 2.2);
  pen.line([60, 52.8], [60, 63], 1, 0.15, 1.8);
  // Slanted bars are single strokes of width 5, which becomes 9 in the simple doodle.
  pen.line([39, 62], [47, 54.5], 0.8, 0, 5);
  pen.line([53, 61], [61, 53.5], 0.8, 0, 5);
  pen.line([67, 59.8], [75, 52.3], 0.8, 0, 5);
  pen.line([38, 80], [82, 81.5], 1.4, 0.6, 1.7);
}

function singleNote(pen: Pen): void {
  pen.noteHead([50, 88], 10.5, 7.5, 1.6);
  // The stem starts just inside the right edge of the head, which lies at 50 + 10.5, so the two
  // join. The flag begins where the stem ends.
  pen.line([59.5, 86], [63.5, 50], 1.6, 0.55, 2.4);
  const flag: Point[] = [
    [63.5, 50],
    [73, 54],
    [77.5, 62],
    [75.5, 69.5],
  ];
  pen.open(flag, 1, 2.2);
}

function beamedNotes(pen: Pen): void {
  pen.noteHead([46, 88], 9.5, 6.8, 1.5);
  pen.noteHead([80, 82], 9.5, 6.8, 1.5);
  pen.line([54.5, 86], [52, 54], 1.6, 0.5, 2.4);
  pen.line([88.5, 80], [86, 48], 1.6, 0.5, 2.4);
  // The corners go round the beam in order, and the upper ends of both stems lie within it, which
  // hides them under the filling.
  const beam: Point[] = [
    [51.5, 52],
    [87.5, 46],
    [89, 51.5],
    [53, 57.5],
  ];
  pen.fill(pen.closed(beam, 0.8));
  pen.stroke(arc(30, 70, 9, 16, -70, 70, pen.rand, { w: 1.4 }), 1.9);
}

/**
 * Exactly two for each type, as drawDoodle picks between them with one random number. Swapping a
 * pair would change the doodles of existing keys.
 */
const BODIES: Record<MediaType, readonly [(pen: Pen) => void, (pen: Pen) => void]> = {
  book: [openBook, stackOfBooks],
  movie: [filmStrip, clapperboard],
  music: [singleNote, beamedNotes],
};

/** Centre and half size. Clear of the type badge in the upper left corner, and of title and stars at the foot. */
const SPARK_ZONES: readonly [x: number, y: number, rx: number, ry: number][] = [
  [90, 30, 11, 8],
  [22, 38, 7, 5],
  [22, 86, 8, 6],
  [96, 86, 8, 7],
];

/**
 * y grows downwards, so -90 degrees points up: a distance of 10 from (60, 74) leads to (60, 64).
 */
const around = (cx: number, cy: number, degrees: number, distance: number): Point => {
  const angle = (degrees * Math.PI) / 180;
  return [cx + Math.cos(angle) * distance, cy + Math.sin(angle) * distance];
};

function star(pen: Pen, cx: number, cy: number, size: number): void {
  // Ten points, 36 degrees apart, alternate between tip and notch, the first tip pointing up. A
  // size of 10 puts tips at 5 and notches at 2 from the centre.
  const points = Array.from({ length: 10 }, (_, i) => around(cx, cy, -90 + 36 * i, size / (i % 2 === 0 ? 2 : 5)));
  pen.stroke(pen.closed(points, 0.02 * size), Math.max(1.5, 0.09 * size));
}

function spiral(pen: Pen, cx: number, cy: number, size: number): void {
  // Winds outwards through 2.3 turns, while the distance grows evenly from 0.08 to 0.46 of the
  // size: from 0.8 to 4.6 at size 10.
  const points = Array.from({ length: 27 }, (_, i) =>
    around(cx, cy, -90 + (i / 26) * 2.3 * 360, size * (0.08 + (0.38 * i) / 26)),
  );
  pen.open(points, 0.5, 1.7);
}

function wave(pen: Pen, cx: number, cy: number, size: number): void {
  const points = Array.from({ length: 23 }, (_, i): Point => {
    // t runs from 0 to 1 across the width, and the sine makes one and a half periods on the way,
    // swinging by 0.14 of the size to either side.
    const t = i / 22;
    return [cx - size / 2 + t * size, cy + 0.14 * size * Math.sin(3 * Math.PI * t)];
  });
  pen.open(points, 0.5, 1.7);
}

function spark(pen: Pen): void {
  const { rand } = pen;
  // One of the four zones, each equally likely; the centre then falls within the zone's half sizes
  // around its middle.
  const [x, y, rx, ry] = SPARK_ZONES[Math.floor(rand() * 4)]!;
  const cx = x + (rand() - 0.5) * 2 * rx;
  const cy = y + (rand() - 0.5) * 2 * ry;
  const size = 8 + rand() * 5;
  const kind = rand();
  // Stars take 40 percent of the sparks, spirals and waves 30 each. The wave gets 4 units more in
  // width.
  if (kind < 0.4) star(pen, cx, cy, size);
  else if (kind < 0.7) spiral(pen, cx, cy, size);
  else wave(pen, cx, cy, size + 4);
}

/** The same key draws the same doodle. The simple one, for thumbnails, has thicker strokes and no sparks. */
export function drawDoodle(key: string, type: MediaType, simple = false): CoverDoodle {
  const rand = rng(hash(`media-cover:${key}`));
  const pen = new Pen(rand, simple ? SIMPLE_SCALE : 1);
  const [first, second] = BODIES[type];
  (rand() < 0.5 ? first : second)(pen);
  // Takes the array over before the pen gets a new one. Emptying the old array instead would empty
  // the body as well.
  const body = pen.paths;
  pen.paths = [];
  // 18 percent of the full doodles stay without sparks; of the others 55 percent get one and the
  // rest two. For a simple doodle no further number is drawn.
  if (!simple && rand() >= 0.18) {
    const count = rand() < 0.55 ? 1 : 2;
    for (let i = 0; i < count; i++) spark(pen);
  }
  return { body, tilt: pen.tilt, sparks: pen.paths };
}
