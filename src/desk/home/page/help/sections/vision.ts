/*
 * Holds the help text on image recognition, with the limits on number and size read from the image
 * module, so they cannot drift from it.
 */
import { IMAGE_LIMITS } from '../../../../../shell/ui/page/images';
import type { HelpSection } from '../section';

/**
 * Nothing is rounded: 5242880 bytes give 5 MB, 1572864 give 1.5 MB.
 */
const megabytes = (bytes: number): string => `${bytes / 1024 / 1024} MB`;

export const vision: HelpSection = {
  title: '图片识别',
  text: `## 图片识别（Vision）

有些模型看不懂图。这时可以请另一个会看图的模型帮忙，先把图片说成文字，再交给 Agent。

### 添加图片

在 Agent 的输入框里粘贴截图，把图片拖进来，或者点附件按钮选。

### 设置识图模型

1. 打开「设置 → 模型连接」，找到「Vision 识图模型」
2. 填上地址、API Key 和一个会看图的模型的名字
3. 点「测试连接」

哪一项留空，就用主模型的那一项。关掉开关，图片就直接交给主模型，它得自己会看图才行。

### 要知道的事

- 一条消息最多 ${IMAGE_LIMITS.maxCount} 张图；长截图会切成看得清的几段，一段算一张
- 原图不超过 ${megabytes(IMAGE_LIMITS.maxRawBytes)}，发送前会自动压到 ${megabytes(IMAGE_LIMITS.maxBytes)} 以内
- 图片只留在内存里，不会存下来；历史里留的是它的文字描述
- 识图模型的 Key 和主模型的一样，加密保存`,
};
