import { errorMessage } from '../../../base/data/shared/objects';

const STATUS_HINTS: readonly (readonly [pattern: RegExp, hint: string])[] = [
  [/^HTTP 40[13]$/, 'API Key 不对，或没有权限'],
  [/^HTTP 404$/, '接口地址或模型名称不对'],
  [/^HTTP 429$/, '请求太频繁或额度用完了，稍等再试'],
  [/^HTTP 5\d\d$/, '模型服务暂时不可用，稍等再试'],
];

/** Why a model call failed, for people: the provider's own words, or ours where it has none. */
export function failureReason(error: unknown): string {
  // The browser's only word for a connection that can't be made, or breaks.
  if (error instanceof TypeError) return '连不上模型服务，请检查网络和接口地址';
  const message = errorMessage(error) || '未知错误';
  const hint = STATUS_HINTS.find(([pattern]) => pattern.test(message))?.[1];
  return hint ? `${hint}（${message}）` : message;
}
