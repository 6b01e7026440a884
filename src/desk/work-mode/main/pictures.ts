import { createHash } from 'node:crypto';
import { existsSync, readdirSync, statSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { errorMessage, recordOf } from '../../../base/data/shared/objects';
import { removeFileSync, replaceFile } from '../../../base/files/main/atomic';
import { readBusyFile } from '../../../base/files/main/busy';
import type { Ok } from '../../../shell/bridge/shared/types/common';
import type { SchemeResponse } from '../../../shell/host/main/host';
import { isValidAssetName } from '../shared/graph';

const HEAD = /^data:image\/(png|jpeg|jpg|gif|webp|bmp);base64,/;
/** Characters of Base64. */
const MAX_LENGTH = 40 * 1024 * 1024;
/** Characters of all pictures in an export: no text can be longer than half a milliard, and the records need room, too. */
const EXPORT_ROOM = 300_000_000;

/** The pictures of the canvas, each once: its name is made of what it holds. */
export class Pictures {
  /** In this run. Their cards may not have reached the disk yet. */
  private readonly stored = new Set<string>();

  constructor(private readonly folder: string) {}

  async save(dataUrl: unknown): Promise<Ok<{ name: string }>> {
    const [head, kind] = (typeof dataUrl === 'string' && HEAD.exec(dataUrl)) || [];
    const data = head ? (dataUrl as string).slice(head.length) : '';
    if (data.length > MAX_LENGTH) return { ok: false, error: '图片超过 40MB 上限' };
    if (!data || /[^A-Za-z0-9+/=]/.test(data)) return { ok: false, error: '仅支持 png/jpg/gif/webp/bmp 图片' };
    const bytes = Buffer.from(data, 'base64');
    const name = `${createHash('sha256').update(bytes).digest('hex')}.${kind === 'jpeg' ? 'jpg' : kind}`;
    try {
      await this.write(name, bytes);
      return { ok: true, name };
    } catch (error) {
      return { ok: false, error: errorMessage(error) || '保存失败' };
    }
  }

  private async write(name: string, bytes: Buffer): Promise<void> {
    const path = join(this.folder, name);
    this.stored.add(name);
    try {
      if (!existsSync(path)) await replaceFile(path, bytes);
    } catch (error) {
      // Another card may have stored the same picture meanwhile.
      if (!existsSync(path)) throw error;
    }
  }

  /** As Base64, by their names, for another computer. What is missing here is missing there. */
  async pack(names: readonly string[], room = EXPORT_ROOM): Promise<{ content: Record<string, string>; left: number }> {
    const content: Record<string, string> = {};
    let [free, left] = [room, 0];
    for (const name of names) {
      const path = join(this.folder, name);
      const length = Math.ceil((statSync(path, { throwIfNoEntry: false })?.size ?? 0) / 3) * 4;
      if (length > free) left++;
      else if (length > 0) {
        content[name] = await readFile(path, 'base64');
        free -= length;
      }
    }
    return { content, left };
  }

  async unpack(packed: unknown): Promise<void> {
    for (const [name, data] of Object.entries(recordOf(packed)))
      if (isValidAssetName(name) && typeof data === 'string') await this.write(name, Buffer.from(data, 'base64'));
  }

  read(name: unknown): Ok<{ dataUrl: string }> {
    if (!isValidAssetName(name)) return { ok: false, error: '非法资产名' };
    try {
      const { type, body } = this.answer(`wmasset://${name}`);
      if (!body) return { ok: false, error: '文件不存在' };
      return { ok: true, dataUrl: `data:${type};base64,${Buffer.from(body).toString('base64')}` };
    } catch (error) {
      return { ok: false, error: errorMessage(error) || '读取失败' };
    }
  }

  /**
   * Removes the pictures that neither `keep` nor any of the sources in `named` lists. These are only read while there is
   * something to remove; when one can't be read, all stays.
   */
  async clean(keep: unknown, named: AsyncIterable<string[]>): Promise<Ok<{ removed: number }>> {
    if (!Array.isArray(keep)) return { ok: false, error: '没有说明要保留哪些图片' };
    try {
      const names = existsSync(this.folder) ? readdirSync(this.folder) : [];
      const unneeded = new Set(names.filter(isValidAssetName));
      const spare = (needed: Iterable<string>): void => {
        for (const name of needed) unneeded.delete(name);
      };
      spare(keep);
      spare(this.stored);
      if (unneeded.size > 0)
        for await (const needed of named) {
          spare(needed);
          if (unneeded.size === 0) break;
        }
      spare(this.stored);
      const removed = [...unneeded].filter((name) => this.remove(name));
      return { ok: true, removed: removed.length };
    } catch (error) {
      return { ok: false, error: errorMessage(error) || '清理失败' };
    }
  }

  private remove(name: string): boolean {
    try {
      removeFileSync(join(this.folder, name));
      return true;
    } catch {
      return false;
    }
  }

  /** What a page gets for an address such as `wmasset://name`. */
  answer(address: string): SchemeResponse {
    const name = address.replace(/^wmasset:\/+/, '').replace(/\/+$/, '');
    if (!isValidAssetName(name)) return { status: 400, type: 'text/plain', body: Buffer.from('invalid asset name') };
    const path = join(this.folder, name);
    if (!existsSync(path)) return { status: 404 };
    const kind = name.slice(name.indexOf('.') + 1);
    return { status: 200, type: `image/${kind === 'jpg' ? 'jpeg' : kind}`, body: readBusyFile(path) };
  }
}
