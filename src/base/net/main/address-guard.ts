import { promises as dns, type LookupAddress } from 'node:dns';
import { BlockList, connect, isIP, type Socket, type TcpNetConnectOpts } from 'node:net';
import { type ConnectionOptions, connect as connectSecurely } from 'node:tls';
import { errorMessage } from '../../data/shared/objects';
import { isLoopbackHost } from '../shared/addresses';

/** Marks a refusal in its message. */
export const SSRF_TAG = '(SSRF protection)';

export const refuse = (reason: string): never => {
  throw new Error(`Access denied: ${reason} ${SSRF_TAG}`);
};

/** This computer and its networks. */
const INTERNAL_IPV4 = [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.168.0.0', 16],
] as const;
/** IPv6 addresses that hold an IPv4 address in their last 32 bits: compatible, mapped and translated ones. */
const IPV4_INSIDE = ['::', '::ffff:', '64:ff9b::'];

const internal = new BlockList();
for (const [address, bits] of INTERNAL_IPV4) {
  internal.addSubnet(address, bits);
  for (const prefix of IPV4_INSIDE) internal.addSubnet(prefix + address, 96 + bits, 'ipv6');
}
internal.addSubnet('fe80::', 10, 'ipv6');
internal.addSubnet('fc00::', 7, 'ipv6');

/** Whether an address lies in the user's own network; false for a name. */
export function isBlockedIP(address: string): boolean {
  const plain = address.replace(/%.*$/, '');
  const version = isIP(plain);
  return version !== 0 && internal.check(plain, version === 4 ? 'ipv4' : 'ipv6');
}

/** A URL's host without brackets, in lower case. */
export const normalizeHost = (host: string | null | undefined): string =>
  String(host ?? '')
    .replace(/^\[|\]$/g, '')
    .toLowerCase();

/** Refuses an address or a name that says by itself that it is internal. */
export function assertSafeHostLiteral(hostname: string | null | undefined): string {
  const host = normalizeHost(hostname);
  if (!host) refuse('empty hostname');
  if (isIP(host) ? isBlockedIP(host) : isLoopbackHost(host))
    refuse(`cannot access ${isIP(host) ? 'internal/local address' : 'loopback hostname'} ${host}`);
  return host;
}

export type Lookup = (host: string) => Promise<LookupAddress[]>;

const systemLookup: Lookup = (host) => dns.lookup(host, { all: true });

/** Every address of a host, when none of them is internal. */
async function safeAddresses(host: string, lookup: Lookup): Promise<LookupAddress[]> {
  const version = isIP(host);
  if (version) return [{ address: host, family: version }];
  const addresses = await lookup(host).catch((error) =>
    refuse(`DNS lookup failed for ${host} (${(error as NodeJS.ErrnoException).code ?? errorMessage(error)})`),
  );
  if (addresses.length === 0) refuse(`no addresses found for ${host}`);
  const blocked = addresses.find(({ address }) => isBlockedIP(address));
  if (blocked) refuse(`${host} resolves to internal/local address ${blocked.address}`);
  return addresses;
}

export function parseSafeUrl(rawUrl: string): URL {
  if (!URL.canParse(rawUrl)) throw new Error(`无效的 URL: ${rawUrl}`);
  const url = new URL(rawUrl);
  if (url.protocol !== 'http:' && url.protocol !== 'https:') refuse(`unsupported protocol ${url.protocol}`);
  assertSafeHostLiteral(url.hostname);
  return url;
}

/** The parsed address, when it leads to the public web. Its name may resolve otherwise a moment later. */
export async function assertSafeUrl(rawUrl: string, { lookup = systemLookup } = {}): Promise<URL> {
  const url = parseSafeUrl(rawUrl);
  await safeAddresses(normalizeHost(url.hostname), lookup);
  return url;
}

interface Route {
  port: number;
  addresses: LookupAddress[];
}

/** How names are looked up, and where connections go. Tests hand in their own: a public-looking name leads to a local server. */
export interface GuardNetwork {
  lookup: Lookup;
  route(port: number, addresses: LookupAddress[]): Route;
}

const SYSTEM: GuardNetwork = { lookup: systemLookup, route: (port, addresses) => ({ port, addresses }) };

/**
 * A connection to a host that is looked up, checked and connected in one step, so that no second answer counts. One address
 * is tried after the other, as with any name. `secure` asks for TLS, which has to see that by itself: laid over a socket that
 * is still choosing, it ends the process.
 */
export async function connectSafely(
  hostname: string,
  port: number,
  network = SYSTEM,
  secure?: ConnectionOptions,
): Promise<Socket> {
  const name = assertSafeHostLiteral(hostname);
  const route = network.route(port, await safeAddresses(name, network.lookup));
  const target: TcpNetConnectOpts = {
    host: isIP(name) ? route.addresses[0]!.address : name,
    port: route.port,
    autoSelectFamily: true,
    lookup: (_host, _options, done) => done(null, route.addresses),
  };
  return secure ? connectSecurely({ ...secure, ...target }) : connect(target);
}
