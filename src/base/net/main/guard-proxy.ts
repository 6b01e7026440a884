import { createServer, type IncomingMessage, request, type ServerResponse } from 'node:http';
import type { AddressInfo, Socket } from 'node:net';
import { type Duplex, pipeline } from 'node:stream';
import { connectSafely, type GuardNetwork } from './address-guard';
import { guardedAgent } from './safe-fetch';

export interface GuardProxy {
  /** "http://127.0.0.1:port" */
  address: string;
  close(): void;
}

/**
 * A proxy on this computer that leads into the public web alone. Behind it a browser reaches no internal address,
 * whatever its pages ask for and however names resolve.
 */
export async function startGuardProxy(network?: GuardNetwork): Promise<GuardProxy> {
  const open = new Set<Duplex>();
  const track = (socket: Duplex): void => {
    open.add(socket);
    // A peer that goes away ends its own connection only.
    socket.on('error', () => {}).on('close', () => open.delete(socket));
  };

  const server = createServer((asked, response) => pass(asked, response, network))
    .on('connect', (asked, client) => void tunnel(asked, client, track, network))
    .on('connection', (socket: Socket) => track(socket));
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done));
  server.unref();
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    close() {
      server.close();
      for (const socket of open) socket.destroy();
    },
  };
}

/** For https and sockets: the bytes pass as they are. */
async function tunnel(
  { url = '' }: IncomingMessage,
  client: Duplex,
  track: (socket: Duplex) => void,
  network?: GuardNetwork,
): Promise<void> {
  try {
    const { hostname, port } = new URL(`https://${url}`);
    const target = await connectSafely(hostname, Number(port || 443), network);
    track(target);
    await new Promise((done, failed) => target.once('connect', done).once('error', failed));
    client.write('HTTP/1.1 200 Connection Established\r\n\r\n');
    client.pipe(target).pipe(client);
    client.once('close', () => target.destroy());
    target.once('close', () => client.destroy());
  } catch {
    client.end('HTTP/1.1 403 Forbidden\r\nContent-Length: 0\r\n\r\n');
  }
}

function pass(asked: IncomingMessage, response: ServerResponse, network?: GuardNetwork): void {
  const { url = '', method } = asked;
  const refuse = (): void => {
    if (response.headersSent) response.destroy();
    else response.writeHead(403).end();
  };
  if (!/^http:/i.test(url) || !URL.canParse(url)) {
    refuse();
    return;
  }
  const { 'proxy-connection': _, 'proxy-authorization': _login, ...headers } = asked.headers;
  const sent = request(url, { method, headers, agent: guardedAgent(false, network) }, (answer) => {
    response.writeHead(answer.statusCode!, answer.rawHeaders);
    // Whoever waits hears of an answer that breaks off.
    pipeline(answer, response, () => {});
  });
  sent.on('error', refuse);
  response.on('close', () => sent.destroy());
  asked.pipe(sent);
}
