import type { AddressInfo, Server } from 'node:net';

/** Opens a server to this computer alone; gives its port, any free one by default. */
export async function listen(server: Server, port = 0): Promise<number> {
  await new Promise<void>((done) => server.listen(port, '127.0.0.1', done));
  return (server.address() as AddressInfo).port;
}
