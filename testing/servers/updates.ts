/*
 * Runs an HTTPS server on localhost that hands out whatever its map of answers holds, along with
 * the settings a client needs to reach it and check its signatures. The server reads the map at
 * each request, so a test can change answers while it runs. publish() fills in the manifest and
 * the installer together, and their hash, size and signature agree.
 */
import { createHash, generateKeyPairSync, type KeyObject } from 'node:crypto';
import { createServer } from 'node:https';
import type { UpdateManifest } from '../../src/shell/updates/main/manifest';
import type { UpdateSettings } from '../../src/shell/updates/main/settings';
import { signLatestJson } from '../../src/shell/updates/main/update-sign';
import { listen } from './listen';
import { certificate, key } from './updates-certificate';

interface Answer {
  /**
   * 200 if left out.
   */
  status?: number;
  location?: string;
  body?: string | Buffer;
  /** The body begins, and nothing more comes. */
  stalls?: true;
}

/** An update server on this machine, with keys of its own. */
export interface UpdateServer {
  origin: string;
  settings: UpdateSettings;
  /** Sign for `publicKey` and `publicKeyV2`. */
  privateKeys: [first: string, second: string];
  /** What it answers, by path; anything else is an error page. */
  answers: Map<string, Answer>;
  /** A signed manifest for an installer, which it serves, too. */
  publish(version: string, installer: string): UpdateManifest;
  close(): void;
}

/**
 * The cast only satisfies the overloads of export; the real type still reaches it at run time.
 */
const base64 = (key: KeyObject, type: 'spki' | 'pkcs8'): string =>
  key.export({ format: 'der', type: type as 'spki' }).toString('base64');

export const sha512 = (content: string | Buffer): string => createHash('sha512').update(content).digest('base64');

export async function startUpdateServer(): Promise<UpdateServer> {
  const answers = new Map<string, Answer>();
  // Paths match exactly, query included: '/a?x=1' doesn't find an answer stored for '/a'.
  const server = createServer({ cert: certificate, key }, ({ url = '' }, response) => {
    const {
      status = 200,
      location,
      body = '',
      stalls,
    } = answers.get(url) ?? { status: 404, body: '<h1>没有这个页面</h1>' };
    response.writeHead(status, location ? { location } : {});
    // Without end() the client has the start of a body and keeps waiting for the rest.
    if (stalls) response.write(body);
    else response.end(body);
  });
  // The port is known only once the server listens, and every address below is built on it.
  const origin = `https://localhost:${await listen(server)}`;
  const pairs = [generateKeyPairSync('ed25519'), generateKeyPairSync('ed25519')] as const;
  const privateKeys: [string, string] = [base64(pairs[0].privateKey, 'pkcs8'), base64(pairs[1].privateKey, 'pkcs8')];

  return {
    origin,
    settings: {
      server: `${origin}/desktop/`,
      hosts: [new URL(origin).host],
      website: 'https://lorwen.example',
      publicKey: base64(pairs[0].publicKey, 'spki'),
      publicKeyV2: base64(pairs[1].publicKey, 'spki'),
      certificate,
    },
    privateKeys,
    answers,
    publish(version, installer) {
      const manifest: UpdateManifest = {
        version,
        releaseDate: '2026-12-31T00:00:00Z',
        url: `${origin}/files/setup.exe`,
        sha512: sha512(installer),
        size: Buffer.byteLength(installer),
      };
      // Signed with the second key, whose public half is publicKeyV2, and before the manifest is
      // turned into JSON, so that the served text carries the signature. Publishing again replaces
      // both answers.
      manifest.signature2 = signLatestJson(privateKeys[1], manifest);
      answers.set('/desktop/latest.json', { body: JSON.stringify(manifest) });
      answers.set('/files/setup.exe', { body: installer });
      return manifest;
    },
    // Stops new connections without waiting for those still open, such as a stalled one.
    close: () => void server.close(),
  };
}
