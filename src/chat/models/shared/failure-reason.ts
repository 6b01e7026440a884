import { errorMessage } from '../../../base/data/shared/objects';
import { holdsChinese } from '../../../base/data/shared/text';
import { adviceFor, classifyFailure } from './connection-test';
import { ModelError, SHORT_CONTEXT } from './model-error';
import { saysTooLong } from './refusals';
import { adviceForGood, saysNoModel } from './refused-for-good';

/** Why a model call failed, for people: the provider's words where they are Chinese, else ours. */
export function failureReason(error: unknown): string {
  // As a page hears of a connection that can't be made, or breaks.
  if (error instanceof TypeError) return '连不上模型服务，请检查网络和接口地址';
  if (!(error instanceof ModelError)) return errorMessage(error) || '未知错误';
  const ownAdvice = adviceOnModel(error);
  if (ownAdvice || holdsChinese(error.said)) return ownAdvice || error.said;
  const forGood = adviceForGood(error);
  if (forGood) return forGood.text;
  if (error.status === null) return `模型服务出了问题：${error.said}`;
  return classifyFailure({ status: error.status, body: error.body });
}

/** What the user can do where only we know it; "" for any other refusal. */
export function adviceOnModel(error: ModelError): string {
  if (error.isOwn && saysTooLong(error)) return SHORT_CONTEXT;
  if (!saysNoModel(error.body)) return '';
  const other = error.others.length > 0 ? `成 ${error.others.join('、')} ` : '一个模型';
  return `「${error.model}」现在用不了，到设置里换${other}试试`;
}

/** Whether the model settings hold what is wrong: the key, the model's name or the address. */
export function isAboutSettings(error: unknown): boolean {
  if (!(error instanceof ModelError)) return false;
  const { status, body } = error;
  if (saysNoModel(body)) return true;
  return status !== null && status < 500 && status !== 429 && adviceFor({ status, body }, '') !== null;
}
