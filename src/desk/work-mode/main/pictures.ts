import { createHash } from 'node:crypto';
import { existsSync } from 'node:fs';
import { join } from 'node:path';
import { errorMessage } from '../../../base/data/shared/objects';
import { replaceFile } from '../../../base/files/main/atomic';
import { readBusyFile } from '../../../base/files/main/busy';
import type { Ok } from '../../../shell/bridge/shared/types/common';
import type { SchemeResponse } from '../../../shell/host/main/host';
import { isValidAssetName } from '../shared/graph';

const HEAD = /^data:image\/(png|jpeg|jpg|gif|webp|bmp);base64,/;
/** Characters of Base64. */
const MAX_LENGTH = 40 * 1024 * 1024;

/** The pictures of the canvas, each once: its name is made of what it holds. */
export class Pictures {
  constructor(private readonly folder: string) {}

  async save(dataUrl: unknown): Promise<Ok<{ name: string }>> {
    const [head, kind] = (typeof dataUrl === 'string' && HEAD.exec(dataUrl)) || [];
    const data = head ? (dataUrl as string).slice(head.length) : '';
    if (data.length > MAX_LENGTH) return { ok: false, error: '图片超过 40MB 上限' };
    if (!data || /[^A-Za-z0-9+/=]/.test(data)) return { ok: false, error: '仅支持 png/jpg/gif/webp/bmp 图片' };
    const bytes = Buffer.from(data, 'base64');
    const name = `${createHash('sha256').update(bytes).digest('hex')}.${kind === 'jpeg' ? 'jpg' : kind}`;
    const path = join(this.folder, name);
    try {
      if (!existsSync(path)) await replaceFile(path, bytes);
    } catch (error) {
      // Another card may have stored the same picture meanwhile.
      if (!existsSync(path)) return { ok: false, error: errorMessage(error) || '保存失败' };
    }
    return { ok: true, name };
  }

  read(name: unknown): Ok<{ dataUrl: string }> {
    if (!isValidAssetName(name)) return { ok: false, error: '非法资产名' };
    const { type, body } = this.answer(`wmasset://${name}`);
    if (!body) return { ok: false, error: '文件不存在' };
    return { ok: true, dataUrl: `data:${type};base64,${Buffer.from(body).toString('base64')}` };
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
