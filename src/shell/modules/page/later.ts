import { isStillWanted } from '../../../base/dom/page/still-wanted';
import { type Modules, modules, publish } from './modules';
import { runStep } from './steps';

type Call = (...args: never[]) => unknown;
type Nothing = ReturnType<() => void>;
type CanWait<T> = T extends (...args: never[]) => infer Answer
  ? [Answer] extends [Nothing | Promise<unknown>]
    ? true
    : false
  : false;
type WaitingIn<T> = { [Name in keyof T & string]: CanWait<T[Name]> extends true ? Name : never }[keyof T & string];
/**
 * "openSearch", or "UserID.init" for a function of an object. Only what gives nothing or a promise can wait for its
 * script: what answers at once belongs to the main one.
 */
export type WaitingEntry =
  | WaitingIn<Modules>
  | { [Name in keyof Modules & string]: `${Name}.${WaitingIn<Modules[Name]>}` }[keyof Modules & string];

interface LatePart {
  /** As the log calls it, and others in `after`. */
  name: string;
  /** `() => import('./calendar').then(({ registerCalendar }) => registerCalendar())`: the build makes a script of it. */
  load: () => Promise<unknown>;
  /** What it publishes. Until then a call brings the script and waits for it. */
  entries?: readonly WaitingEntry[];
  /** Likewise, but each shows something over the page: Escape takes a waiting call back, and only the last one counts. */
  opens?: readonly WaitingEntry[];
  /** Parts that must have run before. */
  after?: readonly string[];
  /** It comes with its first use; without this, already when the start is at rest. */
  isRare?: boolean;
}

const dataAreThere = new Promise<void>((ready) =>
  document.addEventListener('store-ready', () => ready(), { once: true }),
);
const parts = new Map<string, LatePart>();
const running = new Map<string, Promise<void>>();
const come = new Set<string>();
export const hasCome = (name: string): boolean => come.has(name);

async function run({ name, load, after = [] }: LatePart): Promise<void> {
  await dataAreThere;
  for (const earlier of after) await bring(earlier);
  await runStep(name, async () => {
    await load();
    come.add(name);
  });
  // The next call tries again.
  if (!come.has(name)) running.delete(name);
}

/** Loads and runs a part of a feature that comes later, once. One of a missing feature keeps nobody waiting. */
export async function bring(name: string): Promise<void> {
  const part = parts.get(name);
  if (!part) return console.warn(`[App] 没有「${name}」这部分脚本`);
  const known = running.get(name) ?? run(part);
  running.set(name, known);
  return known;
}

/** A part of a feature that the start can do without: its script comes when the start is at rest, or when it is called. */
export function registerLater(part: LatePart): void {
  parts.set(part.name, part);
  const { name, entries = [], opens = [] } = part;
  for (const entry of entries) publishWaiting(entry, () => bring(name).then(() => true));
  for (const entry of opens) publishWaiting(entry, () => isStillWanted(bring(name)));
}

/** `come` brings the script, and says whether the call still counts. */
function publishWaiting(entry: WaitingEntry, come: () => Promise<boolean>): void {
  const [name, member] = entry.split('.') as [keyof Modules, string | undefined];
  const published = (): unknown => {
    const owner = modules[name] as Record<string, unknown> | undefined;
    return member ? owner?.[member] : owner;
  };
  const wait = async (...args: never[]): Promise<unknown> => {
    if (!(await come())) return;
    const call = published() as Call;
    if (call === wait) throw new Error(`${entry} has not come with its script`);
    return call(...args);
  };
  publish(name, (member ? { [member]: wait } : wait) as never);
}

/** One after the other, each while the page has nothing else to do. */
export async function bringAll(): Promise<void> {
  for (const { name, isRare } of parts.values()) {
    if (isRare) continue;
    await new Promise((idle) => requestIdleCallback(idle));
    await bring(name);
  }
}
