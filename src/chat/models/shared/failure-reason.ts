import { inWords } from '../../../base/data/shared/in-words';
import { errorMessage } from '../../../base/data/shared/objects';
import { holdsChinese } from '../../../base/data/shared/text';
import { adviceFor, classifyFailure, connectionAdvice } from './connection-test';
import { isWebPage, ModelError, ModelSilence, SHORT_CONTEXT } from './model-error';
import { saysTooLong } from './refusals';
import { type Advice, adviceForGood, saysNoModel } from './refused-for-good';

const TOO_LONG = '内容太长，这个模型一次看不完：少发一些，或者换一个模型';

/** Why a model call failed, for people: the provider's words where they are Chinese, else ours. */
export function failureReason(error: unknown): string {
  // As a page hears of a connection that can't be made, or breaks.
  if (error instanceof TypeError) return adviceOnConnection(error) || '连不上模型服务，请检查网络和接口地址';
  if (error instanceof ModelSilence) return '模型迟迟没有回答，过一会儿再试';
  if (!(error instanceof ModelError)) return inWords(errorMessage(error)) || '未知错误';
  const { status, said, body } = error;
  const reason = adviceOn(error) || (speaksChinese(error) && said);
  return reason || (status === null ? `模型服务出了问题：${said}` : classifyFailure({ status, body }));
}

/** What the user can do about a refusal; "" where nobody knows, or the service says it in Chinese itself. */
export function adviceOn(error: ModelError): string {
  const { model, others, isOwn, body } = error;
  if (saysTooLong(error)) return isOwn ? SHORT_CONTEXT : TOO_LONG;
  if (saysNoModel(body)) {
    const other = others.length > 0 ? `成 ${others.join('、')} ` : '一个模型';
    return `「${model}」现在用不了，到设置里换${other}试试`;
  }
  return (!speaksChinese(error) && settingsAdvice(error)?.text) || '';
}

/** The same for a connection that can't be made. */
export const adviceOnConnection = (error: unknown): string => settingsAdvice(error)?.text ?? '';

const speaksChinese = ({ said, body }: ModelError): boolean => holdsChinese(said) && !isWebPage(body);

/** null for what may pass by itself. */
function settingsAdvice(error: unknown): Advice | null {
  if (!(error instanceof ModelError)) return connectionAdvice(errorMessage(error));
  const { status, body } = error;
  const isBusy = status === 429 || Number(status) >= 500;
  return isBusy ? adviceForGood(error) : adviceFor({ status: status ?? 200, body }, '');
}

/** Whether the model settings hold what is wrong: the key, the model's name or the address. */
export const isAboutSettings = (error: unknown): boolean => settingsAdvice(error)?.field !== undefined;
