import type { Server as HttpServer } from 'node:http';
import type { AddressInfo, Server } from 'node:net';
import { atEnd } from '../at-end';

/** Opens a server to this computer alone, until the test or file ends; gives its port, any free one by default. */
export async function listen(server: Server, port = 0): Promise<number> {
  await new Promise<void>((done) => server.listen(port, '127.0.0.1', done));
  atEnd(() => {
    server.close();
    (server as HttpServer).closeAllConnections?.();
  });
  return (server.address() as AddressInfo).port;
}
