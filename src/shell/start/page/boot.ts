import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import { bringAll } from '../../modules/page/later';
import { runStep } from '../../modules/page/steps';
import { detachStore, Store } from '../../store/page/store';
import { initNavigation } from '../../ui/page/navigation';
import { startPages } from '../../ui/page/pages';
import { initRouter } from '../../ui/page/router';
import { BgmModule } from '../../ui/page/sound/bgm';
import { dropRetiredExercise, moveNameOutOfProfile } from './data-repairs';
import { loadFonts } from './fonts';
import { leaveFieldWithPage } from './leaving';
import { showMacKeys } from './mac-keys';
import { hideSplash, initSplash, showSplashError, updateSplashProgress } from './splash';
import { initThemeSkin } from './theme';
import { initVersion } from './version';

/** The splash is gone and the first page has come in. */
const REST_MS = 1200;

export interface PageFeature {
  name: string;
  /** Publishes the feature's entries and binds its page. The data are not there yet: read them from `store-ready` on. */
  register: () => void;
  /** With the data, before any page starts: these wait for it. */
  prepare?: () => Promise<unknown>;
}

export async function boot(features: readonly PageFeature[]): Promise<void> {
  // The main process reads them while the features register.
  const data = Store.preload();
  const typefaces = loadFonts();
  leaveFieldWithPage();
  for (const { name, register } of features) void runStep(name, register);
  void initVersion();
  showMacKeys();
  void initSplash(typefaces);
  updateSplashProgress(30, '正在加载配置...');
  try {
    await data;
  } catch (error) {
    // On an empty cache, whatever is saved would replace the user's files.
    detachStore();
    return showSplashError(
      `你的数据都在，只是现在读不出来。\n请关闭可能占用数据文件的程序，然后再试一次。\n（${inWords(errorMessage(error))}）`,
    );
  }
  document.body.classList.remove('is-reading');
  void Store.save('appMode', 'light');
  initThemeSkin();
  updateSplashProgress(60, '正在初始化模块...');
  void runStep('姓名迁移', moveNameOutOfProfile);
  void runStep('旧运动数据清理', dropRetiredExercise);
  for (const { name, prepare } of features) if (prepare) await runStep(name, prepare);
  void runStep('导航栏', initNavigation);
  void runStep('页面导航', initRouter);
  void runStep('BGM', BgmModule.init);
  startPages();
  updateSplashProgress(90, '准备就绪...');
  document.dispatchEvent(new Event('store-ready'));
  updateSplashProgress(100);

  setTimeout(hideSplash, 400);
  setTimeout(bringAll, REST_MS);
}
