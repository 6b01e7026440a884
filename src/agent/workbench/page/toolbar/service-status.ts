import { byId } from '../../../../base/dom/page/elements';
import { isEndpointComplete, trimEndpoint } from '../../../../chat/models/shared/endpoint';
import { modules } from '../../../../shell/modules/page/modules';
import { activeModel } from '../composer/model-choice';

type Tone = '' | 'success' | 'warning' | 'danger';

/** Counts what was asked: only the latest answer is about the model that is chosen by then. */
let asked = 0;

/** Under the agent's name: whether the model of the open conversation answers. */
export async function showServiceStatus(): Promise<void> {
  const round = ++asked;
  const endpoint = trimEndpoint(activeModel());
  if (!isEndpointComplete(endpoint)) return show('未配置');
  show('检测中...');
  const answer = await modules.askService?.({ about: 'names', endpoint });
  if (!answer || round !== asked) return;
  if ('silence' in answer) return show('离线', 'danger');
  const { status } = answer;
  if (status === 401 || status === 403) show('密钥无效', 'danger');
  else if (status < 300 || status === 404) show('在线', 'success');
  else show('连接异常', 'warning');
}

function show(text: string, tone: Tone = ''): void {
  const line = byId('agent-session-status');
  if (!line) return;
  line.textContent = text;
  line.dataset.tone = tone;
}
