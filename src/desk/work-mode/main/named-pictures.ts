import { existsSync, readdirSync } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { parseJson, recordOf } from '../../../base/data/shared/objects';
import type { StoreCodec, StoreFiles } from '../../../shell/store/main/store-files';
import { collectAssetRefs } from '../shared/graph';

interface Sources {
  store: Pick<StoreFiles, 'read' | 'readOpened' | 'isLost'>;
  codec: StoreCodec;
  /** The folder of the backups. */
  backups: string;
}

/**
 * The pictures that the stored projects, the recycle bin and the backups name, source by source. Throws as soon as one
 * can't be read: then nobody knows what is still needed.
 */
export async function* namedPictures({ store, codec, backups }: Sources): AsyncGenerator<string[]> {
  yield namedInData(store);
  for (const name of existsSync(backups) ? readdirSync(backups) : [])
    if (name.endsWith('.json')) yield namedInBackup(await readFile(join(backups, name), 'utf8'), codec);
  // A restore or an import may have come meanwhile.
  yield namedInData(store);
}

function namedInData(store: Sources['store']): string[] {
  return ['workModeProjects', 'trash'].flatMap((key) => {
    const { value } = store.readOpened(key);
    const lost = store.read('backupMemory')?.lost ?? {};
    if (store.isLost(key) || Object.hasOwn(lost, key)) throw new Error('有数据文件损坏，图片暂不清理');
    return collectAssetRefs(value);
  });
}

function namedInBackup(text: string, codec: StoreCodec): string[] {
  const { trash } = recordOf(parseJson(text.replace(/^\uFEFF/, '')));
  const opened = codec.decode('trash', trash, () => {
    throw new Error('有备份无法解密，图片暂不清理');
  });
  return collectAssetRefs([text, opened]);
}
