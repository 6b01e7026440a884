/*
 * Plain help text on the guided tour; nothing in it is computed.
 */
import type { HelpSection } from '../section';

export const guide: HelpSection = {
  title: '新手引导',
  text: `## 新手引导

第一次来，或者想再看一遍，点上面的「播放教学演示」。

它会用几分钟的小动画带你走一圈：先打个招呼，再看看怎么连上模型、怎么让 Agent 做一件事、怎么跟Lorwen聊天，最后逛一逛其他页面。

随时可以跳过，什么都不会少。`,
};
