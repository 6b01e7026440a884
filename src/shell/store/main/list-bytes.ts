/** Gives an element the form in which it is stored. */
type Encode = (element: unknown, place: number) => unknown;

const COMMA = Buffer.from(',');
/** To write so few elements anew takes less time than to look for them among so many. */
const FEW = 8;
const MANY = 1000;

/** Bytes that are copied at once. */
const SLICE = 1024 * 1024;

function* joined(pieces: readonly Uint8Array[]): Generator<void, Buffer> {
  const all = Buffer.allocUnsafeSlow(pieces.reduce((sum, { length }) => sum + length, 0));
  let end = 0;
  for (const piece of pieces) {
    for (let start = 0; start < piece.length; start += SLICE) {
      const slice = piece.subarray(start, start + SLICE);
      all.set(slice, end);
      end += slice.length;
      if (slice.length === SLICE) yield;
    }
  }
  return all;
}

/** A list as its file holds it. An element that stays in the list keeps its bytes, and is not encrypted again. */
export class ListBytes {
  static readonly EMPTY = new ListBytes([], Buffer.from('[]'), new Float64Array());

  private constructor(
    private readonly list: readonly unknown[],
    readonly json: Buffer,
    /** Where each element's bytes end. */
    private readonly ends: Float64Array,
  ) {}

  next(list: readonly unknown[], encode: Encode): ListBytes {
    const steps = this.steps(list, encode);
    let step = steps.next();
    while (!step.done) step = steps.next();
    return step.value;
  }

  /** The same, with a pause after each element that is written anew. */
  *steps(list: readonly unknown[], encode: Encode): Generator<void, ListBytes> {
    const pieces: Uint8Array[] = [];
    const ends = new Float64Array(list.length);
    const find = this.finder();
    let end = 0;
    /** The stretch of the former list that comes next. */
    let [from, to] = [0, 0];
    const takeStretch = (): void => {
      if (to > from) pieces.push(this.json.subarray(this.startOf(from), this.ends[to - 1]), COMMA);
    };
    for (let place = 0; place < list.length; place++) {
      const former = find(list[place], to);
      if (former === undefined) {
        takeStretch();
        from = to;
        const bytes = Buffer.from(JSON.stringify(encode(list[place], place)));
        pieces.push(bytes, COMMA);
        end += 1 + bytes.length;
        ends[place] = end;
        yield;
        continue;
      }
      if (former !== to) {
        takeStretch();
        from = former;
      }
      to = former + 1;
      end += 1 + this.ends[former]! - this.startOf(former);
      ends[place] = end;
    }
    takeStretch();
    pieces.pop();
    return new ListBytes(list, yield* joined([Buffer.from('['), ...pieces, Buffer.from(']')]), ends);
  }

  private startOf(place: number): number {
    return place === 0 ? 1 : this.ends[place - 1]! + 1;
  }

  /** Where an element stood; `next` is the likeliest place. */
  private finder(): (element: unknown, next: number) => number | undefined {
    let missed = 0;
    let places: Map<unknown, number> | undefined;
    return (element, next) => {
      for (const place of [next, next + 1]) if (place < this.list.length && this.list[place] === element) return place;
      if (missed++ < FEW && this.list.length >= MANY) return undefined;
      places ??= new Map(this.list.map((other, place) => [other, place]));
      return places.get(element);
    };
  }
}
