import { modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import type { CompressedImage } from '../../../../shell/ui/page/images';
import { showToast } from '../../../../shell/ui/page/toast';
import { composer } from '../composer/input-box';
import { tasks } from './running-tasks';

const LIMIT_MS = 60_000;

/**
 * What a model that sees says about the pictures, as it stands behind the task. "": they go out themselves. null: it
 * couldn't be asked, and the user was told, or has stopped it.
 */
export async function describePictures(pictures: readonly CompressedImage[]): Promise<string | null> {
  const settings = Store.load('visionConfig');
  const { VisionModel } = modules;
  if (pictures.length === 0 || settings?.enabled === false || !VisionModel) return '';
  const endpoint = VisionModel.resolveVisionConfig(Store.load('aiConfig'), settings);
  if (!VisionModel.isVisionConfigComplete(endpoint)) {
    showToast('请先在设置页配置 Vision 识图模型，或填写完整主模型配置', 'warning');
    return null;
  }
  const answer = await untilStopped((abortController) =>
    VisionModel.describeImages(endpoint, [...pictures], { languageHint: 'zh', abortController }),
  );
  if (!answer) return null;
  if (!answer.ok) {
    showToast(`图片识别失败：${answer.error}`, 'error');
    return null;
  }
  const { length } = pictures;
  return `【${length === 1 ? '附带图片' : `附带 ${length} 张图片`}识别结果】\n${answer.text}`;
}

/** null: the user has waited long enough. */
async function untilStopped<T>(ask: (end: AbortController) => Promise<T>): Promise<T | null> {
  const end = new AbortController();
  const limit = setTimeout(() => end.abort(), LIMIT_MS);
  let isStopped = false;
  tasks.stopPreparing = () => {
    isStopped = true;
    composer.holdStopped();
    end.abort();
  };
  tasks.onChange.emit();
  try {
    const answer = await ask(end);
    return isStopped ? null : answer;
  } finally {
    clearTimeout(limit);
    tasks.stopPreparing = undefined;
    tasks.onChange.emit();
  }
}
