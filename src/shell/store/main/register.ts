import { isValidStoreKey } from '../../../base/files/main/paths';
import type { MainContext } from '../../start/main/context';
import { keyInfo } from '../shared/keys';

/** The pages' way to the data files. */
export function registerStore({ bridge, store, log }: MainContext): void {
  const checkWritable = (key: string): void => {
    if (!isValidStoreKey(key)) throw new Error('非法的存储键名');
    if (keyInfo(key).writer === 'locked') throw new Error('该数据由应用主进程管理');
  };

  bridge.handle('store-save', (key, value) => {
    checkWritable(key);
    return store.save(key, value);
  });
  bridge.handle('store-load', (key) => {
    if (!isValidStoreKey(key)) return null;
    try {
      return store.readFromDisk(key);
    } catch (error) {
      log.error('[Store] store-load 解析失败:', { key, error });
      return null;
    }
  });
  bridge.handle('store-load-all', () => store.loadAll());
  bridge.handle('store-delete', (key) => {
    checkWritable(key);
    store.remove(key);
    return { ok: true as const };
  });
}
