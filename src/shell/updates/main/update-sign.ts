/*
 * Builds the text that an update signature covers, signs it and checks it with Ed25519. Signing
 * and checking share the payload builders, so both agree on the order of the fields; a change
 * there makes signatures already given out invalid. Release notes are in neither payload. A
 * malformed signature or key ends in a Verdict with a reason, not in a throw.
 */
import { createPrivateKey, createPublicKey, type KeyObject, sign, verify } from 'node:crypto';
import { errorMessage } from '../../../base/data/shared/objects';
import { MAC_ARCH_ORDER, type MacUpdateManifest, type Package, type UpdateManifest } from './manifest';

// Whoever publishes an update signs with the same payloads that the application checks.

const lines = (values: unknown[]): string => values.map((value) => String(value ?? '')).join('\n');
/**
 * A package that is missing gives three empty values, so what follows keeps its place.
 */
const packageLines = ({ url, sha512, size }: Package = {}): unknown[] => [url, sha512, size];

export function buildSigningPayload(manifest: UpdateManifest): string {
  return lines([manifest.version, manifest.releaseDate, ...packageLines(manifest)]);
}

/**
 * Ten values: version, date, then four for each arch. With only x64 given, arm64 is still named,
 * followed by three empty lines.
 */
export function buildMacSigningPayload({ version, releaseDate, files }: MacUpdateManifest): string {
  return lines([version, releaseDate, ...MAC_ARCH_ORDER.flatMap((arch) => [arch, ...packageLines(files?.[arch])])]);
}

export const privateKeyFromBase64 = (key: string): KeyObject =>
  createPrivateKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'pkcs8' });
export const publicKeyFromBase64 = (key: string): KeyObject =>
  createPublicKey({ key: Buffer.from(key, 'base64'), format: 'der', type: 'spki' });

/**
 * Ed25519 does its own hashing, so no digest is named: null here and in verify.
 */
const signed = (privateKey: string, payload: string): string =>
  sign(null, Buffer.from(payload), privateKeyFromBase64(privateKey)).toString('base64');
export const signLatestJson = (privateKey: string, manifest: UpdateManifest): string =>
  signed(privateKey, buildSigningPayload(manifest));
export const signLatestMacJson = (privateKey: string, manifest: MacUpdateManifest): string =>
  signed(privateKey, buildMacSigningPayload(manifest));

/** The reason is for the log, never for the user. */
export type Verdict = { valid: true } | { valid: false; reason: string };

function verified(publicKey: string, payload: string, signature: unknown): Verdict {
  // Buffer.from skips characters that are not Base64 instead of failing, so the form is tested
  // before decoding.
  if (typeof signature !== 'string' || !/^[A-Za-z0-9+/]+={0,2}$/.test(signature))
    return { valid: false, reason: '签名格式非法' };
  const bytes = Buffer.from(signature, 'base64');
  if (bytes.length !== 64) return { valid: false, reason: '签名长度非法（Ed25519 固定 64 字节）' };
  // A public key that can't be read throws in here and counts as not valid.
  try {
    const matches = verify(null, Buffer.from(payload), publicKeyFromBase64(publicKey), bytes);
    return matches ? { valid: true } : { valid: false, reason: '签名与内容不匹配' };
  } catch (error) {
    return { valid: false, reason: `验签异常: ${errorMessage(error)}` };
  }
}

export const verifyLatestJson = (publicKey: string, manifest: UpdateManifest, signature: unknown): Verdict =>
  verified(publicKey, buildSigningPayload(manifest), signature);
export const verifyLatestMacJson = (publicKey: string, manifest: MacUpdateManifest, signature: unknown): Verdict =>
  verified(publicKey, buildMacSigningPayload(manifest), signature);
