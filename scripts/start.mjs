import { build, installBrowser, installPackages } from './setup.mjs';

if (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY) {
  console.error(
    '这里没有图形界面，窗口无法打开。请在桌面环境里运行 npm start；\n在服务器上可以借助虚拟屏幕：xvfb-run -s "-screen 0 1280x800x24" npm start',
  );
  process.exit(1);
}
installPackages();
installBrowser();
build();
// In this process: Ctrl+C reaches the application itself, and the terminal waits until its data are written.
await import('../dist/chromium.js');
