import { createServer, type IncomingMessage, type Server, type ServerResponse } from 'node:http';
import type { GuardNetwork } from '../../src/base/net/main/address-guard';
import { listen } from './listen';

type Answer = string | Uint8Array | ((request: IncomingMessage, response: ServerResponse) => unknown);

export interface TestWeb {
  network: GuardNetwork;
  /** "GET news.example/path", in the order of asking. */
  asked: string[];
  pages: Record<string, Answer>;
  server: Server;
}

/** This computer and its networks, written in many ways: nothing of the agent's may lead there. */
export const INNER_ADDRESSES = [
  'http://127.0.0.1/',
  'http://127.1/',
  'http://2130706433/',
  'http://0x7f.0.0.1/',
  'http://0177.0.0.1/',
  'http://0.0.0.0/',
  'http://10.1.2.3/',
  'http://172.16.0.1/',
  'http://192.168.1.1/',
  'http://169.254.169.254/',
  'http://[::1]/',
  'http://[::ffff:7f00:1]/',
  'http://[64:ff9b::7f00:1]/',
  'http://[fe80::1]/',
  'http://[fd00::1]/',
  'http://localhost/',
  'http://a.localhost./',
  'http://inside.example/',
];

/** Answers for names that don't lead to the public web at once, or at all; the last one stays. */
const NAMES: Record<string, string[]> = {
  'inside.example': ['10.0.0.5'],
  'turns.example': ['93.184.216.34', '127.0.0.1'],
};

/** A small web of public-looking names that lives on this computer: pages by "host/path". */
export async function startWeb(pages: Record<string, Answer>): Promise<TestWeb> {
  const asked: string[] = [];
  const server = createServer((request, response) => {
    const address = `${request.headers.host}${request.url}`;
    asked.push(`${request.method} ${address}`);
    const page = pages[address] ?? pages[address.replace(/\?.*/, '')];
    if (typeof page === 'function') page(request, response);
    else if (page === undefined) response.writeHead(404).end();
    else {
      const type = typeof page === 'string' ? 'text/html; charset=utf-8' : 'text/html';
      response.writeHead(200, { 'Content-Type': type }).end(page);
    }
  });
  const port = await listen(server);
  server.unref();
  const answers = structuredClone(NAMES);
  const network: GuardNetwork = {
    async lookup(host) {
      const list = answers[host] ?? ['93.184.216.34'];
      return [{ address: list.length > 1 ? list.shift()! : list[0]!, family: 4 }];
    },
    route: () => ({ port, addresses: [{ address: '127.0.0.1', family: 4 }] }),
  };
  return { network, asked, pages, server };
}
