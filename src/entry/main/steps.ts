import type { StartStep } from '../../shell/start/main/steps';
import { registerStore } from '../../shell/store/main/register';
import { createMainWindow, showMainWindow } from '../../shell/windows/main/main-window';

/** What the main process starts, in this order. */
export const START_STEPS: readonly StartStep[] = [
  { name: '主窗口', run: createMainWindow },
  { name: '重复启动', run: (context) => void context.host.app.on('second-instance', () => showMainWindow(context)) },
  { name: '数据存储', run: registerStore },
];
