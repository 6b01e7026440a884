/*
 * Holds the help text on sticky notes. Only the number of colours is computed, from the set that
 * defines them; the 60 characters of a title and the keys are written out and have to follow the
 * code they describe.
 */
import { STICKY_COLORS } from '../../../../../life/sticky-notes/shared/colors';
import { type HelpSection, shortcuts } from '../section';

export const stickynotes: HelpSection = {
  title: '便利贴',
  text: `## 便利贴

突然冒出来的想法，先贴在这里，免得忘了。

### 写一张

标题最多 60 个字，${STICKY_COLORS.size} 种颜色随便挑。只有一个念头也没关系，点「AI 生成」，它会帮你写成一张完整的便利贴。

### 随手记

不管在哪个页面，按 [[Ctrl+Shift+N]] 都会弹出小窗口。写完按 [[Enter]] 就存好了，标题由 AI 来起。

### 看和改

- 点开一张便利贴先是看，点「编辑」才能改
- 内容写多长都行，停下来不到一秒就会自动保存；颜色和文件夹也能在这里换
- 「AI 展开」会顺着你的想法往下写，满意了再点「保存」，不满意就不会留下
- 点窗口外面，会先保存再关上

### 归档和文件夹

- 暂时用不上的可以归档，想用的时候再取消归档
- 左边可以新建文件夹，把便利贴拖进去就行，文件夹之间也能拖着排顺序
- 在文件夹上点右键，可以重命名、置顶或删除。删掉文件夹，里面的便利贴还在，只是回到未分类

${shortcuts({
  'Ctrl+N': '写一张新的便利贴',
  'Ctrl+Shift+N': '在任何页面随手记',
  'Ctrl+D': '删除选中的便利贴',
})}`,
};
