/*
 * Holds the granted categories in a plain map on the page and passes changes on to running tasks.
 * Both granting and withdrawing go through set, which replaces the map, tells the onChange
 * listeners and then, while a task runs, sends the change over IPC. Once endGrantsWithConversation
 * has been called, opening a conversation withdraws whatever is granted.
 */
import { Listeners } from '../../../../base/data/shared/listeners';
import { bridge } from '../../../../shell/bridge/page/bridge';
import type { GrantCategory } from '../../../../shell/bridge/shared/types';
import type { SessionGrants } from '../../../../shell/store/shared/records';
import { isGrantCategory, ONE_CLICK } from '../../../loop/shared/grants';
import { conversation } from '../conversations/conversation';
import { tasks } from '../tasks/running-tasks';

/** What tasks may do unasked until the conversation is left or the page reloads. Nothing of it is stored. */
class Grants {
  readonly onChange = new Listeners<[]>();
  private granted: SessionGrants = {};
  /** MCP servers as the user named them. */
  private readonly servers = new Map<string, string>();

  get all(): SessionGrants {
    return this.granted;
  }

  get isOneClick(): boolean {
    return ONE_CLICK.every((category) => this.granted[category]);
  }

  get serverNames(): string[] {
    // A category such as "mcp:files" goes by the name given to set; without one it is shown as
    // "files".
    const categories = Object.keys(this.granted).filter((category) => category.startsWith('mcp:'));
    return categories.map((category) => this.servers.get(category) ?? category.slice('mcp:'.length));
  }

  /** Running tasks hear of it before this settles. */
  async set(category: GrantCategory, granted: boolean, server?: string): Promise<void> {
    if (!isGrantCategory(category)) return;
    // The category is taken out in both cases, so a withdrawn one leaves no key behind and the
    // keys are exactly what is granted.
    const { [category]: _before, ...others } = this.granted;
    this.granted = granted ? { ...others, [category]: true } : others;
    if (server) this.servers.set(category, server);
    this.onChange.emit();
    // With no task running the change stays on the page. A failed call is only logged, so set
    // doesn't reject because of it.
    if (!tasks.isRunning) return;
    await bridge!.ipc
      .invoke('agent-set-session-permission', { category, granted })
      .catch((error) => console.warn('[Agent] 同步会话授权失败:', error));
  }

  async withdrawAll(): Promise<void> {
    // Object.keys has made its list before the first set replaces the map, so the loop still
    // reaches every category.
    for (const category of Object.keys(this.granted)) await this.set(category as GrantCategory, false);
  }
}

export const grants = new Grants();

export function endGrantsWithConversation(): void {
  conversation.onOpen.add(() => void grants.withdrawAll());
}
