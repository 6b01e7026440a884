import type { EventChannels } from '../../../shell/bridge/shared/channels';
import type { HostWindow } from '../../../shell/host/main/host';
import type { MainContext } from '../../../shell/start/main/context';

/** The way to the main window's page for what nobody has asked for. What comes before the page has started waits for it. */
export class MainPage {
  private loading: HostWindow | null;
  private waiting: (() => void)[] = [];

  constructor(private readonly context: Pick<MainContext, 'bridge' | 'life'>) {
    const window = context.life.mainWindow;
    this.loading = window;
    window?.on('start-loading', () => {
      this.loading = window;
    });
    window?.on('finish-load', () => {
      this.loading = null;
      for (const send of this.waiting.splice(0)) send();
    });
  }

  get isOpen(): boolean {
    const { mainWindow } = this.context.life;
    return mainWindow !== null && !mainWindow.isDestroyed();
  }

  send<C extends keyof EventChannels>(channel: C, ...args: EventChannels[C]): void {
    const { bridge, life } = this.context;
    const send = () => bridge.send(life.mainWindow, channel, ...args);
    if (this.loading && this.loading === life.mainWindow) this.waiting.push(send);
    else send();
  }
}
