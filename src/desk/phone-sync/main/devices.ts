import { createHash } from 'node:crypto';
import { recordOf, recordsOf } from '../../../base/data/shared/objects';
import type { JsonFile } from '../../../base/files/main/json-file';

/** A paired phone, as `syncDevices.json` holds it. */
export interface SyncDevice {
  id: string;
  name: string;
  /** SHA-256 of the token, which only the phone has. */
  tokenHash: string;
  /** The long-term key, encrypted. */
  keyEnc: string;
  createdAt: number;
  lastSeen: number;
}

export const hashOfToken = (token: string): string => createHash('sha256').update(token).digest('hex');

/** The switch of the phone sync and the phones that may use it. */
export class Devices {
  enabled = false;
  list: SyncDevice[] = [];

  constructor(private readonly file: JsonFile) {
    const stored = recordOf(file.read());
    this.enabled = stored.enabled === true;
    this.list = recordsOf<SyncDevice>(stored.devices).filter(({ tokenHash }) => !!tokenHash);
  }

  save(): void {
    this.file.write({ version: 1, enabled: this.enabled, devices: this.list });
  }

  ofToken(authorization = ''): SyncDevice | undefined {
    const token = authorization.startsWith('Bearer ') ? authorization.slice('Bearer '.length) : '';
    const hash = token && hashOfToken(token);
    return hash ? this.list.find(({ tokenHash }) => tokenHash === hash) : undefined;
  }

  /** Takes the place of one with the same id. Nothing has changed when the disk refuses it. */
  put(device: SyncDevice): void {
    this.replace([...this.list.filter(({ id }) => id !== device.id), device]);
  }

  remove(id: string): void {
    this.replace(this.list.filter((device) => device.id !== id));
  }

  private replace(list: SyncDevice[]): void {
    const before = this.list;
    this.list = list;
    try {
      this.save();
    } catch (error) {
      this.list = before;
      throw error;
    }
  }
}
