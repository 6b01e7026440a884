/*
 * Runs an HTTP server on the first free port of a list and passes its requests to `serve`. A start
 * under way is shared by whoever asks for one meanwhile, and a stop waits for it, so the two do
 * not overtake each other. The port can be read only while a server is held.
 */
import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { Socket } from 'node:net';
import { errorMessage } from '../../../base/data/shared/objects';
import { inPresentEpoch } from '../../../base/files/main/epoch';
import { isBlockedIP } from '../../../base/net/main/address-guard';
import type { Log } from '../../../shell/log/main/log';
import type { Limits } from './limits';

interface ListenerOptions {
  /** The first free one is taken; 0: any. */
  ports: readonly number[];
  limits: Limits;
  addressOf: (socket: Socket) => string;
  log: Log;
  onStart: (port: number) => void;
  serve: (request: IncomingMessage, response: ServerResponse) => unknown;
}

/** Hears the home network, and nobody else. */
export class Listener {
  private server: Server | null = null;
  private starting: Promise<boolean> | null = null;

  constructor(private readonly options: ListenerOptions) {}

  /** null while it does not listen. */
  get port(): number | null {
    const address = this.server?.address();
    return typeof address === 'object' && address ? address.port : null;
  }

  /** False: no port is free, or the server couldn't be started otherwise. */
  start(): Promise<boolean> {
    if (this.server) return Promise.resolve(true);
    // Cleared in the end, so that a failed start can be tried again.
    this.starting ??= this.listen().finally(() => {
      this.starting = null;
    });
    return this.starting;
  }

  private async listen(): Promise<boolean> {
    const { log, ports, onStart } = this.options;
    for (const port of ports) {
      const server = this.create();
      const error = await new Promise<NodeJS.ErrnoException | null>((done) => {
        server.once('error', done).listen(port, '0.0.0.0', () => done(null));
      });
      if (!error) {
        // The listener above serves for one error only; without a lasting one, a later error would
        // be thrown.
        server.on('error', (failure) => log.error('[sync] 服务出错:', errorMessage(failure)));
        // Set before `onStart`, because `port` reads from it, also the port the system chose for
        // 0.
        this.server = server;
        onStart(this.port!);
        return true;
      }
      // Only a taken port leads on to the next; another error ends the start.
      if (error.code === 'EADDRINUSE') continue;
      log.error(`[sync] 服务启动失败: ${errorMessage(error)}`);
      return false;
    }
    return false;
  }

  async stop(): Promise<void> {
    // Else a server that is just starting would be missed here and go on listening.
    await this.starting;
    const { server } = this;
    this.server = null;
    server?.close();
    // `close` alone takes no new connections but lets busy ones go on.
    server?.closeAllConnections();
  }

  private create(): Server {
    const { limits, addressOf, serve } = this.options;
    const { silentMs } = limits;
    // A head that trickles in is never silent, so it needs a time limit of its own. Node checks
    // that only at intervals, which are therefore shortened as well.
    const server = createServer(
      { headersTimeout: silentMs, connectionsCheckingInterval: silentMs },
      (request, response) => inPresentEpoch(() => serve(request, response)),
    );
    server.maxConnections = limits.connections;
    server.timeout = silentMs;
    return server.on('connection', (socket) => {
      // The guard is used the other way round: who is not on its list gets cut off.
      if (!isBlockedIP(addressOf(socket))) socket.destroy();
    });
  }
}
