import type { ToolContext } from '../../main/context';
import { readBeside } from '../../main/read-beside';
import type { SearchAnswer, SearchCourse } from './search';

/** An expression that stays so long in one file would not end there. */
const FILE_MS = 3000;
const LOOK_MS = 500;
const MAX_GIVEN_UP = 3;
const MAX_NAMED = 5;
const MAX_NAME = 4096; // bytes

/**
 * Runs a job that searches file by file, and again without those in which the expression takes too long: all others are
 * searched. `note` names them for the model, or is "".
 */
export async function searchBeside<T>(
  job: string,
  search: object,
  { abortSignal }: Pick<ToolContext, 'abortSignal'>,
): Promise<{ found: T[]; note: string } & Pick<SearchAnswer<T>, 'withheld' | 'documents'>> {
  const givenUp: string[] = [];
  for (;;) {
    const place = new Uint8Array(new SharedArrayBuffer(MAX_NAME));
    const course: SearchCourse = { place, givenUp, endsEarly: givenUp.length === MAX_GIVEN_UP };
    const { signal, stop } = watch(place);
    try {
      const context = { abortSignal: AbortSignal.any([abortSignal, signal]) };
      const { found, tooLarge, ...unseen } = await readBeside<SearchAnswer<T>>(job, { ...search, course }, context);
      return { found, note: noteOn(course) + noteOnSizes(tooLarge), ...unseen };
    } catch (error) {
      if (!signal.aborted) throw error;
      givenUp.push(nameIn(place));
    } finally {
      stop();
    }
  }
}

const nameIn = (place: Uint8Array): string => Buffer.from(place).toString().replace(/\0.*$/s, '');

function noteOn({ givenUp, endsEarly }: SearchCourse): string {
  if (givenUp.length === 0) return '';
  const rest = endsEarly ? '，它后面的文件也没有搜' : '';
  return `（这个表达式在 ${givenUp.join('、')} 里太费时间，没有搜完${rest}。可以换更简单的表达式再搜）`;
}

function noteOnSizes(tooLarge: readonly string[]): string {
  if (tooLarge.length === 0) return '';
  const more = tooLarge.length > MAX_NAMED ? ` 等 ${tooLarge.length} 个文件` : '';
  return `（${tooLarge.slice(0, MAX_NAMED).join('、')}${more} 太大，没有搜。需要的话用 grep 的 path 单独搜它）`;
}

/** Its signal fires when the search stays with one file. */
function watch(place: Uint8Array): { signal: AbortSignal; stop(): void } {
  const stuck = new AbortController();
  let [name, ms] = ['', 0];
  const timer = setInterval(() => {
    const now = nameIn(place);
    ms = now && now === name ? ms + LOOK_MS : 0;
    name = now;
    if (ms >= FILE_MS) stuck.abort();
  }, LOOK_MS);
  return { signal: stuck.signal, stop: () => clearInterval(timer) };
}
