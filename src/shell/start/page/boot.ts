import { errorMessage } from '../../../base/data/shared/objects';
import { automaticBackup } from '../../backup/page/backups';
import { modules } from '../../modules/page/modules';
import { detachStore, Store } from '../../store/page/store';
import { initNavigation } from '../../ui/page/navigation';
import { initRouter } from '../../ui/page/router';
import { bindPageControls } from './bindings';
import { dropRetiredExercise, moveNameOutOfProfile } from './data-repairs';
import { loadFonts } from './fonts';
import { leaveFieldWithPage } from './leaving';
import { showMacKeys } from './mac-keys';
import { hideSplash, initSplash, showSplashError, updateSplashProgress } from './splash';
import { initThemeSkin } from './theme';
import { initVersion } from './version';

export interface PageFeature {
  name: string;
  /** Publishes the feature's entries and binds its page. The data are not there yet: read them from `store-ready` on. */
  register: () => void;
}

interface BootStep {
  name: string;
  run: () => unknown;
}

/** Once the data are there, in this order. */
const STEPS: readonly BootStep[] = [
  { name: '导航栏', run: initNavigation },
  { name: '页面导航', run: initRouter },
  { name: '首页', run: () => modules.initWelcomePage?.() },
  { name: '记录', run: () => modules.bootstrapMemo?.() },
  { name: '规划', run: () => modules.bootStudy?.() },
  { name: '记账', run: () => modules.initAccounting?.() },
  { name: 'BGM', run: () => modules.BgmModule?.init() },
  { name: 'Agent', run: () => modules.AgentModule?.bootstrap() },
  { name: '挑战模块', run: () => modules.ChallengeStore?.bootstrap() },
  { name: '挑战模块 UI', run: () => modules.ChallengeModule?.init() },
  { name: '页面控件', run: bindPageControls },
];

/** A step that fails takes none of the others down. */
async function attempt({ name, run }: BootStep): Promise<void> {
  try {
    await run();
  } catch (error) {
    console.error(`[App] ${name} 初始化失败:`, error);
  }
}

export async function boot(features: readonly PageFeature[]): Promise<void> {
  // The main process reads them while the features register.
  const data = Store.preload();
  const typefaces = loadFonts();
  leaveFieldWithPage();
  for (const { name, register } of features) void attempt({ name, run: register });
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
      `你的数据都在，只是现在读不出来。\n请关闭可能占用数据文件的程序，然后再试一次。\n（${errorMessage(error)}）`,
    );
  }
  void Store.save('appMode', 'light');
  initThemeSkin();
  updateSplashProgress(60, '正在初始化模块...');
  void attempt({ name: '姓名迁移', run: moveNameOutOfProfile });
  void attempt({ name: '旧运动数据清理', run: dropRetiredExercise });
  await attempt({ name: 'UserID', run: () => modules.UserID?.init() });
  for (const step of STEPS) void attempt(step);
  updateSplashProgress(90, '准备就绪...');
  document.dispatchEvent(new Event('store-ready'));
  void attempt({ name: '聊天', run: () => modules.refreshAIView?.() });
  updateSplashProgress(100);

  setTimeout(hideSplash, 400);
  setTimeout(() => {
    if (modules.AgentGuide?.hasSeen() === false) modules.AgentGuide.show();
  }, 1000);
  setTimeout(automaticBackup, 5000);
  void attempt({ name: '天气', run: () => modules.refreshWeather?.() });
}
