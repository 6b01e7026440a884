/*
 * Lists the configured servers, with buttons to switch, delete and authorize each. Every action
 * writes to the status line of its own row and goes through `reportChange`, which on success has
 * the lists loaded again. While a server is starting for the first time, `loadServers` calls
 * itself by a timer. `logins` remembers the newest login for each server, so that one given up
 * earlier can't overwrite its message with an error.
 */
import { html, nothing, render } from 'lit-html';
import { repeat } from 'lit-html/directives/repeat.js';
import { errorMessage } from '../../../base/data/shared/objects';
import { byId } from '../../../base/dom/page/elements';
import { bridge } from '../../../shell/bridge/page/bridge';
import type { McpServerSummary } from '../../../shell/bridge/shared/types/agent';
import { emptyNote } from '../../../shell/settings/page/empty-note';
import { type Say, sayInRow } from '../../../shell/settings/page/status-line';
import { showConfirm } from '../../../shell/ui/page/dialogs';
import { serverSummary, startSummary } from '../shared/server-summary';
import { reportChange } from './changes';

/** While a server starts for the first time. */
const REFRESH_MS = 2000;
let refresh: number | undefined;

/** Every server that the Agent's tasks connect to, presets included. */
export async function loadServers(): Promise<void> {
  // A load for another reason takes the place of the one that was still waiting.
  clearTimeout(refresh);
  try {
    const answer = await bridge!.ipc.invoke('mcp-server-list');
    if (!answer.ok || !Array.isArray(answer.servers)) showNote('列表加载失败');
    else if (answer.servers.length === 0)
      showNote('还没有自配服务器——用上方预置一键应用，或点「添加服务器」接入任意 MCP');
    else {
      // Keyed by name, so that a row keeps its element, and with it the text in its status line,
      // when other servers come or go.
      render(
        repeat(answer.servers, ({ name }) => name, serverRow),
        list(),
      );
      // The polling ends by itself: once no server is starting, or when a load fails, no new timer
      // is set.
      if (answer.servers.some(({ isStarting }) => isStarting))
        refresh = window.setTimeout(() => void loadServers(), REFRESH_MS);
    }
  } catch (error) {
    showNote(`列表加载失败：${errorMessage(error)}`);
  }
}

const list = (): HTMLElement => byId('mcp-server-list')!;
const showNote = (text: string): unknown => render(emptyNote(text), list());

function serverRow(server: McpServerSummary) {
  const { name, authType, oauth, disabled, timeout, failure } = server;
  // Ties an action to this server and to the status line of the row that was clicked.
  const button = (text: string, act: (server: McpServerSummary, say: Say) => Promise<void>, title = '', look = '') => {
    const run = (event: Event): unknown => act(server, sayInRow(event));
    return html`<button class="btn btn-sm btn-quiet ${look}" type="button" title=${title} @click=${run}>${text}</button>`;
  };
  // Parts that are empty, such as a timeout that isn't set, are filtered out below, so no
  // separator stands alone.
  const about = [serverSummary(server), timeout && `超时 ${timeout}ms`, startSummary(server)];
  return html`<div class="list-row settings-entry mcp-server ${disabled ? 'disabled' : ''}">
    <div class="settings-entry-about">
      <div class="settings-entry-name">
        ${name}
        ${authType === 'oauth' ? html`<span class="tag">${oauth?.hasToken ? 'OAuth 已授权' : 'OAuth 待授权'}</span>` : nothing}
        ${disabled ? html`<span class="tag warning">已禁用</span>` : nothing}
      </div>
      <p class="hint">${about.filter(Boolean).join(' · ')}</p>
      ${failure ? html`<p class="hint mcp-failure">上次没能启动：${failure}</p>` : nothing}
    </div>
    <div>
      ${authType === 'oauth' ? button('去授权', authorize) : nothing}
      ${disabled ? button('启用', toggle, '下次任务起恢复连接') : button('禁用', toggle, '下次任务起跳过连接（启动更快）')}
      ${button('删除', remove, '', 'btn-danger')}
    </div>
    <p class="status-line" role="status"></p>
  </div>`;
}

async function toggle({ name, disabled }: McpServerSummary, say: Say): Promise<void> {
  // Asks for the opposite of the state that the row was drawn with.
  const request = bridge!.ipc.invoke('mcp-server-toggle', { name, disabled: !disabled });
  await reportChange(request, say, { done: '已更新', failed: '操作失败' });
}

async function remove({ name }: McpServerSummary, say: Say): Promise<void> {
  if (!(await showConfirm(`确定删除服务器「${name}」的配置吗？（不影响正在运行的任务）`, '删除服务器'))) return;
  const request = bridge!.ipc.invoke('mcp-server-remove', { name });
  await reportChange(request, say, { done: '已删除', failed: '删除失败' });
}

/** The newest login of each server that is still to be done. */
const logins = new Map<string, object>();

/** Answers when the user is done in the system's browser, after three minutes at the latest. */
async function authorize({ name }: McpServerSummary, say: Say): Promise<void> {
  // An empty object serves as a mark: it equals only itself, so two logins for one server can be
  // told apart.
  const login = {};
  logins.set(name, login);
  // One that the user has given up for another ends much later, and has nothing more to say.
  const sayUnlessOver: Say = (state, text) => {
    // Only errors are held back, and only when this login isn't the newest any more. Of two logins
    // for `notes`, the first may time out after the second has succeeded, and its error then stays
    // unsaid.
    if (state !== 'error' || logins.get(name) === login) say(state, text);
  };
  say('', '正在发起授权，浏览器窗口即将打开…');
  // Heard from before the request is made, so that the address can't be missed. It may belong to
  // another server's login, hence the comparison.
  const stopHearing = bridge!.ipc.on('mcp-login-address', (server, address) => {
    if (server === name) say('', `请在浏览器里完成授权。浏览器没有打开的话，把这个地址复制过去：${address}`);
  });
  // Stops hearing whether the login succeeds or fails.
  const request = bridge!.ipc.invoke('mcp-server-oauth-login', { name }).finally(stopHearing);
  if (!(await reportChange(request, sayUnlessOver, { done: '授权完成', failed: '授权失败' }))) return;
  // From here on an older login finds no entry equal to its own, so its late error stays silent
  // too.
  logins.delete(name);
  // The request has already been settled by now; this only takes its value and sends nothing
  // again.
  const answer = await request;
  // Takes the place of the success text that `reportChange` has just shown, as here the user still
  // has a step to do.
  if (answer.ok && answer.manual && answer.authUrl)
    say(
      'success',
      `请打开授权地址完成授权后，把最终跳转的完整网址发给 Agent 说「帮我完成 OAuth 换码」。地址：${answer.authUrl}`,
    );
}
