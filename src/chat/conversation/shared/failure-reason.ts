import { errorMessage } from '../../../base/data/shared/objects';
import { classifyFailure } from '../../models/shared/connection-test';

/** Why a model call failed, for people: the provider's own words, or ours where it has none. */
export function failureReason(error: unknown): string {
  // The browser's only word for a connection that can't be made, or breaks.
  if (error instanceof TypeError) return '连不上模型服务，请检查网络和接口地址';
  const message = errorMessage(error) || '未知错误';
  const status = Number(/^HTTP (\d+)$/.exec(message)?.[1]);
  return status ? classifyFailure({ status, body: '' }) : message;
}
