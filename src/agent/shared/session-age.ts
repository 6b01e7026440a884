import { addDays, DAY_MS } from '../../base/data/shared/dates';
import type { AgentSessionRecord } from '../../shell/store/shared/records';

/** A conversation that has been idle for longer is archived at the next start. */
export const AUTO_ARCHIVE_DAYS = 7;
const MANY = 10;

export interface AgeGroup<S> {
  key: 'today' | 'yesterday' | 'week' | 'older';
  label: string;
  sessions: S[];
  collapsedByDefault: boolean;
}

type Dated = Pick<AgentSessionRecord, 'lastActiveAt' | 'createdAt'>;

/** NaN for what can't be read. */
const timeOf = ({ lastActiveAt, createdAt }: Dated): number => Date.parse(lastActiveAt || createdAt);

/** For sorting, the one used last first. */
export const byLastUse = (a: Dated, b: Dated): number => (timeOf(b) || 0) - (timeOf(a) || 0);

/** In the order given; groups without any are left out. */
export function groupSessionsByAge<S extends Dated>(sessions: readonly S[], now: Date): AgeGroup<S>[] {
  const midnight = (daysAgo: number): number => addDays(now, -daysAgo).getTime();
  const isLong = sessions.length > MANY;
  const groups: (Omit<AgeGroup<S>, 'sessions'> & { from: number })[] = [
    { key: 'today', label: '今天', from: midnight(0), collapsedByDefault: false },
    { key: 'yesterday', label: '昨天', from: midnight(1), collapsedByDefault: isLong },
    // Today counts as one of the seven: what is shown as "1周前" is older.
    { key: 'week', label: '7 天内', from: midnight(6), collapsedByDefault: isLong },
    { key: 'older', label: '更早', from: Number.NEGATIVE_INFINITY, collapsedByDefault: true },
  ];
  const groupOf = (session: S) => groups.find(({ from }) => (timeOf(session) || 0) >= from)!;
  return groups
    .map(({ from: _from, ...group }) => ({
      ...group,
      sessions: sessions.filter((one) => groupOf(one).key === group.key),
    }))
    .filter((group) => group.sessions.length > 0);
}

/** What an agent job has said at its time: nobody has talked there. */
export const isOfJob = (id: string): boolean => id.startsWith('session_cron_');

export function shouldAutoArchive(session: Dated & Pick<AgentSessionRecord, 'archived'>, now: Date): boolean {
  return !session.archived && now.getTime() - timeOf(session) > AUTO_ARCHIVE_DAYS * DAY_MS;
}

export function autoArchived<S extends Dated>(session: S, now: Date) {
  return { ...session, archived: true, archivedAt: now.toISOString(), autoArchived: true };
}
