/*
 * Fills the about section with the version and a feedback template, and wires its buttons for
 * updates, copying and feedback. The template is built anew for showing and for each copy, so a
 * copy has the screen and version of that moment.
 */
import { copyText } from '../../../base/dom/page/clipboard';
import { byId, onClick } from '../../../base/dom/page/elements';
import { bridge } from '../../bridge/page/bridge';
import { modules } from '../../modules/page/modules';
import { showToast } from '../../ui/page/toast';

/** Where the maker takes reports, set by the build; "" when there is no such page. */
declare const FEEDBACK_ADDRESS: string;

/** Chromium's newer way to name the platform, not in the compiler's list yet. */
type WithClientHints = Navigator & { userAgentData?: { platform?: string } };

function feedbackTemplate(): string {
  const { width, height } = screen;
  // A ratio of 1.25 becomes 125; a ratio of 0 or none counts as 1.
  const scale = Math.round((devicePixelRatio || 1) * 100);
  const display = width && height ? `${width} × ${height}（缩放 ${scale}%）` : '（请填写，如 1920 × 1080 缩放 150%）';
  const system = (navigator as WithClientHints).userAgentData?.platform || navigator.platform || '（请填写）';
  return [
    '【Lorwen · 问题反馈】',
    '· 电脑机型：（如 联想小新 Pro 14）',
    '· 遇到的问题：（什么时候、做了什么操作、出现什么现象，可附截图）',
    `· 分辨率与缩放：${display}`,
    `· 系统与版本：${system} · Lorwen v${modules.VERSION}`,
  ].join('\n');
}

/** The main process tells the version only after the page has started. */
async function showVersion(): Promise<void> {
  // The answer itself isn't used: the wait gives modules.VERSION time to be set. A failed call is
  // swallowed, so the texts are filled in either way.
  await bridge?.getAppVersion().catch(() => {});
  const version = byId('app-version');
  if (version) version.textContent = `v${modules.VERSION}`;
  const template = byId('about-feedback-tmpl');
  if (template) template.textContent = feedbackTemplate();
}

export function initAbout(): void {
  void showVersion();
  const status = byId('update-status');
  onClick('settings-check-update', () => {
    if (!status) return;
    status.textContent = '正在检查更新...';
    status.className = 'update-status checking';
    // Nothing is awaited here, so the text set above stays until other code replaces it.
    bridge?.ipc.send('check-for-updates');
  });

  onClick('about-feedback-copy', async () => {
    if (await copyText(feedbackTemplate()))
      showToast(FEEDBACK_ADDRESS ? '模板已复制，去反馈页粘贴发送即可' : '模板已复制');
    else showToast('复制失败，请选中模板文字手动复制', 'error');
  });
  const report = byId('about-feedback-btn');
  if (report && !FEEDBACK_ADDRESS) report.parentElement!.hidden = true;
  // This element has to exist: without it the line throws, and the click listener below is never
  // added.
  byId('about-terms-feedback')!.hidden = !FEEDBACK_ADDRESS;
  report?.addEventListener('click', () => bridge?.ipc.send('open-external', FEEDBACK_ADDRESS));
}
