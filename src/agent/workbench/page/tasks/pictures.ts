import { resolveVisionConfig } from '../../../../chat/models/shared/endpoint';
import { modules } from '../../../../shell/modules/page/modules';
import { Store } from '../../../../shell/store/page/store';
import type { ModelEndpointConfig, SentPictures } from '../../../../shell/store/shared/records';
import type { CompressedImage } from '../../../../shell/ui/page/images';
import { showToast } from '../../../../shell/ui/page/toast';
import { composer } from '../composer/input-box';
import { conversation } from '../conversations/conversation';
import { tasks } from './running-tasks';

const LIMIT_MS = 60_000;
const AGAIN = '【前面图片的补充识别】';

/** Whether a model is shown the pictures themselves. */
export function seesPictures({ baseUrl, model }: Pick<ModelEndpointConfig, 'baseUrl' | 'model'>): boolean {
  const settings = Store.load('visionConfig');
  const eyes = resolveVisionConfig(Store.load('aiConfig'), settings);
  return settings?.enabled === false || (eyes.baseUrl === baseUrl.trim() && eyes.model === model.trim());
}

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

/** The pictures that the latest words of the user were about. */
function picturesAbove(): SentPictures['pictures'] {
  const said = conversation.messages.filter(({ role }) => role === 'user');
  const last = said.findLast(({ content }) => !content.includes(AGAIN));
  return last ? conversation.picturesOf(last.timestamp) : [];
}

/**
 * For a model that can't see: what the next words want to know of the pictures above them. "": nothing, or nobody could
 * tell. null: the user has stopped it.
 */
export async function lookAgain(text: string): Promise<string | null> {
  const pictures = picturesAbove();
  const endpoint = resolveVisionConfig(Store.load('aiConfig'), Store.load('visionConfig'));
  const { VisionModel } = modules;
  if (pictures.length === 0 || !VisionModel?.isVisionConfigComplete(endpoint)) return '';
  const promptText = `这是用户刚才发来的图片。用户现在说：「${text}」\n如果要看图才能回答，写出图里和这句话有关的内容，只写看到的；如果和图片无关，只输出“无关”两个字。`;
  const answer = await untilStopped((abortController) =>
    VisionModel.describeImages(endpoint, [...pictures], { promptText, abortController }),
  );
  if (!answer) return null;
  return answer.ok && !/^无关\W*$/.test(answer.text) ? `${AGAIN}\n${answer.text}` : '';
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
