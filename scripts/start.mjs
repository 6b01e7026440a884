import { build, installBrowser, installPackages, run } from './setup.mjs';

if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  console.error(
    '这里没有图形界面，窗口无法打开。请在桌面环境里运行 npm start；\n在服务器上可以借助虚拟屏幕：xvfb-run -s "-screen 0 1280x800x24" npm start',
  );
  process.exit(1);
}
installPackages();
installBrowser();
build();
run(process.execPath, ['dist/chromium.js']);
