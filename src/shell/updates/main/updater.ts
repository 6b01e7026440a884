import { existsSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { errorMessage } from '../../../base/data/shared/objects';
import { launchDetached } from '../../../base/process/main/launch';
import type { EventChannels } from '../../bridge/shared/channels';
import type { UpdateOffer } from '../../bridge/shared/types';
import type { MainContext } from '../../start/main/context';
import { endTogether } from '../../start/main/quit';
import { fetchMacManifest, fetchWindowsManifest, isNewer } from './check';
import { downloadPackage, FOLDER } from './download';
import {
  type CheckedPackage,
  checkedPackage,
  type MacArch,
  type MacUpdateManifest,
  type SignedManifest,
} from './manifest';
import { UpdateFailure, type UpdateLine } from './request';

const MAC_IMAGE_NAME = /^Lorwen-\d{1,3}(\.\d{1,3}){2}-(arm64|x64)\.dmg$/;
/** The installer shows itself before the application goes. */
const QUIT_DELAY_MS = 1500;

/** A newer version, signed by us. */
interface Offer extends UpdateOffer {
  /** null: the manifest names nothing that can be checked. */
  file: CheckedPackage | null;
  /** The name that the file gets here. */
  name: string;
  /** The path of the proven file, once it was asked for. */
  download?: Promise<string>;
}

export interface Machine {
  isMac: boolean;
  arch: MacArch;
}
const THIS_MACHINE: Machine = {
  isMac: process.platform === 'darwin',
  arch: process.arch === 'arm64' ? 'arm64' : 'x64',
};

type Signed<Manifest> = Manifest & { version: string };

const newsOf = ({ version, releaseDate = '', releaseNotes = '' }: Signed<SignedManifest>): UpdateOffer => ({
  version,
  releaseDate: String(releaseDate),
  releaseNotes: String(releaseNotes),
});

/** Finds, proves and downloads new versions. Nothing installs before the user said yes. */
export class Updater {
  private offer: Offer | null = null;
  /** The installer that waits for the user's yes, whatever newer version is found meanwhile. */
  private ready: { offer: Offer; installer: string } | null = null;

  constructor(
    private readonly context: MainContext,
    private readonly settings: UpdateLine,
    private readonly machine = THIS_MACHINE,
  ) {}

  async check(isAsked = true): Promise<void> {
    const { host, log } = this.context;
    log.info('[Update] 检查更新, 当前版本:', host.app.version);
    const offer = await this.find();
    const { version, releaseDate, releaseNotes } = offer;
    if (!isNewer(version, host.app.version)) return this.send('update-not-available', { isAsked });
    if (this.machine.isMac && !offer.file) {
      log.warn('[Update] 更新信息里没有适合本机的安装包:', version);
      return this.send('update-manual-mac', { version, releaseDate, releaseNotes });
    }
    // What was downloaded before need not be fetched again.
    if (!this.offer?.file || this.offer.file.sha512 !== offer.file?.sha512) this.offer = offer;
    this.send('update-available', { version, releaseDate, releaseNotes });
  }

  async download(): Promise<void> {
    const { offer } = this;
    if (!offer) throw new UpdateFailure('未检测到新版本信息');
    const path = await this.fetch(offer);
    const { version } = offer;
    if (!this.machine.isMac) {
      this.ready = { offer, installer: path };
      return this.send('update-downloaded', { version, interrupts: this.context.life.tasks.any || undefined });
    }
    const error = await this.context.host.system.openPath(path);
    if (error) throw new UpdateFailure(`打开安装包失败: ${error}（文件在 ${path}，可手动双击安装）`);
    this.send('update-dmg-opened', { version });
  }

  /**
   * Starts the installer that waits, and quits: it replaces the application only once that is gone. What runs has ended
   * before: nothing may hold a file that is to be replaced.
   */
  async install(): Promise<void> {
    const { host, life, log } = this.context;
    if (this.ready) {
      const { offer, installer } = this.ready;
      this.send('update-launching', { version: offer.version });
      // From now on nothing begins.
      life.quitting = true;
      await endTogether(life.onEnd, log);
      life.updating = true;
      const error = await launchDetached(installer, [`--default-path="${dirname(host.app.path('exe'))}"`]);
      if (error) {
        life.quitting = life.updating = false;
        this.ready = null;
        offer.download = undefined;
        await rm(dirname(installer), { recursive: true, force: true });
        throw new UpdateFailure(`启动安装器失败: ${error}`);
      }
      await pause(QUIT_DELAY_MS);
    }
    host.app.quit();
  }

  openMacDownloadPage(): void {
    try {
      this.context.host.system.openExternal(new URL('mac/', this.settings.server).href);
    } catch (error) {
      throw new UpdateFailure(`打开下载页失败: ${errorMessage(error)}`);
    }
  }

  private send<C extends keyof EventChannels>(channel: C, ...args: EventChannels[C]): void {
    this.context.bridge.send(this.context.life.mainWindow, channel, ...args);
  }

  private async find(): Promise<Offer> {
    if (this.machine.isMac) return this.macOffer(await fetchMacManifest(this.settings));
    const manifest = await fetchWindowsManifest(this.settings);
    return { ...newsOf(manifest), file: checkedPackage(manifest), name: 'LorwenSetup.exe' };
  }

  private macOffer(manifest: Signed<MacUpdateManifest>): Offer {
    const { arch } = this.machine;
    const entry = manifest.files?.[arch];
    const file = checkedPackage(entry);
    const name = typeof entry?.name === 'string' && MAC_IMAGE_NAME.test(entry.name) ? entry.name : null;
    return {
      ...newsOf(manifest),
      file: file?.size && file.url.startsWith('https://') ? file : null,
      name: name ?? `Lorwen-${manifest.version}-${arch}.dmg`,
    };
  }

  /** One download at a time; a failed one can be tried again. */
  private async fetch(offer: Offer): Promise<string> {
    const { file, name } = offer;
    // Whoever tidies up the folder for temporary files takes a finished download along.
    const path = await offer.download?.catch(() => null);
    if (path && !existsSync(path)) offer.download = undefined;
    if (!file) throw new UpdateFailure('更新信息缺少完整性校验字段，请到官方渠道手动下载安装');
    const { isMac } = this.machine;
    offer.download ??= downloadPackage({
      settings: this.settings,
      file,
      folder: join(this.context.host.app.path('temp'), isMac ? `${FOLDER}mac-` : FOLDER),
      name,
      what: isMac ? '安装包' : '安装器',
      onProgress: (progress) => this.send('update-progress', progress),
    }).catch((error) => {
      offer.download = undefined;
      throw error;
    });
    return offer.download;
  }
}
