/*
 * Tells the type checker what the schedule's page code offers through the shared `Modules`
 * interface: session helpers that group by age and decide on archiving, and functions that draw
 * usage, templates, jobs and runs.
 */
import type { AgentSessionRecord, Ms } from '../../../shell/store/shared/records';

declare module '../../../shell/modules/page/modules' {
  interface Modules {
    CronSessionUtils: {
      AUTO_ARCHIVE_DAYS: 7;
      groupSessionsByAge(
        sessions: AgentSessionRecord[],
        now: Ms,
      ): {
        key: 'today' | 'yesterday' | 'week' | 'older';
        label: string;
        sessions: AgentSessionRecord[];
        collapsedByDefault: boolean;
      }[];
      shouldAutoArchive(session: AgentSessionRecord, now: Ms, days?: number): boolean;
    };
    renderCapabilityUsage(): Promise<void>;
    renderCronTemplateCards(): void;
    renderCronJobsList(): Promise<void>;
    renderCronRunsList(): Promise<void>;
  }
}
