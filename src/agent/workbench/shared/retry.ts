import { adviceForGood } from '../../../chat/models/shared/refused-for-good';

const HOPELESS =
  /取消|cancel|\b(?:400|401|403|404)\b|api ?key|鉴权|授权|无效.*密钥|密钥.*无效|配置|base url|模型名|上下文|context length|maximum context|请先在设置/i;
const PASSING =
  /\b(?:429|500|502|503|529)\b|超时|timed? *out|econn|enet|etimedout|epipe|eai_again|socket|fetch|network|网络|连接|流中断|中断|temporar|unavailable|过载|繁忙/i;

/** Whether a task that ended with this error may work a moment later, without anybody changing anything. */
export const isRetryable = (error: string): boolean =>
  !HOPELESS.test(error) && !adviceForGood({ status: null, body: error }) && PASSING.test(error);
