import { errorMessage } from '../../../base/data/shared/objects';
import { holdsChinese } from '../../../base/data/shared/text';
import { adviceFor, classifyFailure } from './connection-test';
import { ModelError } from './model-error';

/** Why a model call failed, for people: the provider's words where they are Chinese, else ours. */
export function failureReason(error: unknown): string {
  // The browser's only word for a connection that can't be made, or breaks.
  if (error instanceof TypeError) return '连不上模型服务，请检查网络和接口地址';
  if (!(error instanceof ModelError) || holdsChinese(error.said)) return errorMessage(error) || '未知错误';
  if (error.status === null) return `模型服务出了问题：${error.said}`;
  return classifyFailure({ status: error.status, body: error.body });
}

/** Whether the model settings hold what is wrong: the key, the model's name or the address. */
export function isAboutSettings(error: unknown): boolean {
  if (!(error instanceof ModelError)) return false;
  const { status, body } = error;
  return status !== null && status < 500 && status !== 429 && adviceFor({ status, body }, '') !== null;
}
