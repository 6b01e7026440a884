import { text } from 'node:stream/consumers';
import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import {
  compareUpdateVersion,
  isUpdateVersion,
  type MacUpdateManifest,
  type SignedManifest,
  type UpdateManifest,
} from './manifest';
import { failingAs, requestUpdate, UpdateFailure, type UpdateLine, UpdateUnreachable } from './request';
import type { UpdateSettings } from './settings';
import { type Verdict, verifyLatestJson, verifyLatestMacJson } from './update-sign';

type Verify<Manifest> = (publicKey: string, manifest: Manifest, signature: unknown) => Verdict;

/** The manifest under an address of the update server, once its signature is proven. */
async function fetchManifest<Manifest extends SignedManifest>(
  settings: UpdateLine,
  path: string,
  verify: Verify<Manifest>,
): Promise<Manifest & { version: string }> {
  const address = new URL(path, settings.server);
  const body = await requestUpdate(address, settings, '检查更新超时（60 秒无数据）')
    .then(text)
    .catch((error) => {
      if (error instanceof UpdateFailure) throw error;
      throw new UpdateUnreachable(`网络错误: ${inWords(errorMessage(error))}`);
    });
  try {
    const manifest = JSON.parse(body) as Manifest;
    if (!isUpdateVersion(manifest.version)) throw new Error('远端版本号格式非法');
    checkSignature(manifest, settings, verify);
    return { ...manifest, version: manifest.version };
  } catch (error) {
    return failingAs('检查更新失败')(error);
  }
}

/** A manifest that carries the second signature is held to it: the first key never makes up for a wrong one. */
function checkSignature<Manifest extends SignedManifest>(
  manifest: Manifest,
  settings: UpdateSettings,
  verify: Verify<Manifest>,
): void {
  const isV2 = 'signature2' in manifest;
  if (!isV2 && !manifest.signature) {
    console.error('[Update] latest.json 无 signature2/legacy signature 字段，拒绝更新');
    throw new Error(`更新信息缺少有效签名，已拒绝（可到官网 ${settings.website} 手动下载）`);
  }
  const verdict = isV2
    ? verify(settings.publicKeyV2, manifest, manifest.signature2)
    : verify(settings.publicKey, manifest, manifest.signature);
  if (verdict.valid) return;
  console.error(`[Update] latest.json ${isV2 ? 'V2 ' : ''}验签失败，拒绝更新:`, verdict.reason);
  throw new Error('更新信息签名校验失败，已拒绝');
}

export const fetchWindowsManifest = (settings: UpdateLine) =>
  fetchManifest<UpdateManifest>(settings, 'latest.json', verifyLatestJson);
export const fetchMacManifest = (settings: UpdateLine) =>
  fetchManifest<MacUpdateManifest>(settings, 'mac/latest-mac.json', verifyLatestMacJson);

/** A running version of any other form is never newer than a published one that differs from it. */
export const isNewer = (published: string, running: string): boolean =>
  isUpdateVersion(running) ? compareUpdateVersion(published, running) === 1 : published !== running;
