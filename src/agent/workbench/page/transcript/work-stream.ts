import { tasks } from '../tasks/running-tasks';
import type { Task } from '../tasks/task';
import { transcript } from './message-list';

const MAX_PARTS = 5;

export interface WorkPart {
  element: HTMLElement;
  readonly isRunning: boolean;
}

/** What tasks show of their work: the latest parts, until the reply is there. */
class WorkStream {
  private readonly parts = new Map<WorkPart, Task>();
  private readonly done = new Set<WorkPart>();

  add(part: WorkPart, task: Task): void {
    this.parts.set(part, task);
    this.showBadge(part, task);
    transcript.append([part.element]);
    this.tidySoon();
  }

  /** There is a reply: only what others still work on stays. */
  clear(): void {
    for (const [part, task] of this.parts) if (task.hasReply || !tasks.list.includes(task)) this.done.add(part);
    this.tidySoon();
  }

  showBadges(): void {
    for (const [part, task] of this.parts) this.showBadge(part, task);
  }

  private showBadge({ element }: WorkPart, task: Task): void {
    const badge = element.querySelector('.agent-badge');
    const name = tasks.badgeOf(task);
    if (badge && badge.textContent !== name) badge.textContent = name;
  }

  /** Not under the eyes of a reader who has gone up. */
  private tidySoon(): void {
    transcript.newest.whenThere(this.tidy);
  }

  private readonly tidy = (): void => {
    for (const part of this.done) this.remove(part);
    this.done.clear();
    for (const part of this.parts.keys()) {
      if (this.parts.size <= MAX_PARTS) break;
      if (!part.isRunning) this.remove(part);
    }
  };

  private remove(part: WorkPart): void {
    part.element.remove();
    this.parts.delete(part);
  }
}

export const workStream = new WorkStream();
