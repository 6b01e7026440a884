import { errorMessage } from '../../../base/data/shared/objects';
import { Store } from '../../store/page/store';
import { initNavigation } from '../../ui/page/navigation';
import { initRouter } from '../../ui/page/router';
import { modules } from './modules';
import { hideSplash, updateSplashProgress } from './splash';

interface BootStep {
  name: string;
  run: () => unknown;
}

/** After the data are there, in this order. A step that fails takes none of the others down. */
const BOOT_STEPS: readonly BootStep[] = [
  { name: '用户编号', run: () => modules.UserID?.init() },
  { name: '导航栏', run: initNavigation },
  { name: '页面导航', run: initRouter },
  { name: '首页', run: () => modules.initWelcomePage?.() },
  { name: '记录', run: () => modules.bootstrapMemo?.() },
  { name: '规划', run: () => modules.bootStudy?.() },
  { name: '记账', run: () => modules.initAccounting?.() },
  { name: 'BGM', run: () => modules.BgmModule?.init() },
  { name: 'Agent', run: () => modules.AgentModule?.bootstrap() },
  { name: '挑战', run: () => modules.ChallengeStore?.bootstrap() },
  { name: '挑战页面', run: () => modules.ChallengeModule?.init() },
];

export async function boot(): Promise<void> {
  updateSplashProgress(30, '正在加载配置...');
  try {
    await Store.preload();
  } catch (error) {
    // Starting on an empty cache would write defaults over the user's files.
    return updateSplashProgress(30, `数据读取失败，请关闭占用数据文件的程序后重新启动：${errorMessage(error)}`);
  }
  updateSplashProgress(60, '正在初始化模块...');
  for (const { name, run } of BOOT_STEPS) {
    try {
      await run();
    } catch (error) {
      console.error(`[App] ${name} 初始化失败:`, error);
    }
  }
  updateSplashProgress(90, '准备就绪...');
  document.dispatchEvent(new Event('store-ready'));
  modules.refreshAIView?.();
  updateSplashProgress(100);
  setTimeout(hideSplash, 400);
}
