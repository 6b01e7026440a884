/*
 * Sets up the Agent page and registers it with the app's pages. `start` binds the parts, reopens
 * the last conversation and takes up its tasks, and only then declares the page ready. Until that
 * point a wish to send is remembered, and openConversation waits, both by way of the state that
 * beReady changes. `enter` does what a visit needs, apart from the setup.
 */
import { Listeners } from '../../../base/data/shared/listeners';
import { pause } from '../../../base/data/shared/timers';
import { byId } from '../../../base/dom/page/elements';
import { publish } from '../../../shell/modules/page/modules';
import { isStoreDetached, Store } from '../../../shell/store/page/store';
import type { SessionId } from '../../../shell/store/shared/records';
import { walkMessagesByKeys } from '../../../shell/ui/page/conversation/message-keys';
import { offerToQuote } from '../../../shell/ui/page/conversation/selection-quote';
import { registerPage } from '../../../shell/ui/page/pages';
import { Router } from '../../../shell/ui/page/router';
import { compact } from './commands/compact';
import { showUsage } from './commands/reports';
import { initContextRing } from './composer/context-ring';
import { composer, initInputBox, quotes } from './composer/input-box';
import { initModelChoice } from './composer/model-choice';
import { initCards, isAsking } from './confirm/cards';
import { endGrantsWithConversation } from './confirm/grants';
import { initOneClick } from './confirm/one-click';
import { conversation } from './conversations/conversation';
import { initSessionDialog } from './conversations/session-dialog';
import { initSessionList, renderSessionList } from './conversations/session-list';
import { nameByFirstWords } from './conversations/session-names';
import {
  archiveStaleSessions,
  createSession,
  getSessions,
  listSessions,
  switchSession,
} from './conversations/sessions';
import { initTaskChoice } from './diagnostics/choose-tasks';
import { exportDiagnostics } from './diagnostics/export-diagnostics';
import { endSharing, initSharing, isSharing } from './share/share-cards';
import { tellEnds } from './tasks/end-notice';
import { offerUnfinished } from './tasks/offers';
import { prefillTask } from './tasks/prefill';
import { followProgress } from './tasks/progress';
import { initQueue } from './tasks/queue';
import { followReturnedPrompt } from './tasks/returned-prompt';
import { tasks } from './tasks/running-tasks';
import { initStatusPanel } from './tasks/status-panel';
import { nextAction, stopFocused, submit } from './tasks/submit';
import { takeUpTasks } from './tasks/take-up';
import { followEnds, takeUpWaiting } from './tasks/waiting';
import { followCodingCli } from './toolbar/coding-cli';
import { showServiceStatus } from './toolbar/service-status';
import { addToToolbarMenu, initToolbar } from './toolbar/toolbar';
import { greet, initTranscript, transcript } from './transcript/message-list';
import { showWork } from './transcript/show-work';
import { initTakingBack } from './transcript/taking-back';
import { initWorkspace } from './workspace/choose';
import { initFileTree } from './workspace/file-tree';
import { initMemorySync } from './workspace/memory-sync';
import { followSkills, loadSkills } from './workspace/skills';
import { workspace } from './workspace/workspace';

/** Binds the page's parts, each once, and goes on where the user has left. */
async function start(): Promise<void> {
  followProgress();
  initTranscript();
  showWork();
  initTakingBack();
  workspace.onChange.add(greet);
  // The box gets submitWhenReady and not `submit`, because it can be used while the conversation
  // is still loading.
  initInputBox({ act: submitWhenReady, action: nextAction });
  initModelChoice();
  initToolbar();
  initTaskChoice();
  addToToolbarMenu({
    label: '导出诊断日志',
    icon: '#i-file-down',
    title: '导出诊断日志（可选任务范围，含执行流、错误、环境信息，已脱敏）发给开发者定位问题',
    act: () => void exportDiagnostics(),
  });
  initWorkspace();
  initMemorySync();
  initFileTree();
  initSessionList();
  initSessionDialog();
  // Not awaited, so the rest of the setup doesn't wait for its answer.
  void followCodingCli();
  initContextRing(() => void compact(), showUsage);
  walkMessagesByKeys(transcript.list, composer.box);
  offerToQuote(transcript.list, quotes, isSharing);
  initSharing();
  // The action offered by the box depends on the tasks, so it is drawn anew when they change.
  tasks.onChange.add(() => composer.showAction());
  followReturnedPrompt();
  initQueue();
  initStatusPanel();
  initCards();
  initOneClick();
  endGrantsWithConversation();
  // The last: what waits begins when all others have heard of an end.
  followEnds();
  tellEnds();
  // `finally` makes the page ready even if going on has failed; otherwise a held message and a
  // waiting openConversation would hang for good. The failure itself still reaches the caller of
  // `start`.
  await goOnWhereLeft().finally(beReady);
}

async function goOnWhereLeft(): Promise<void> {
  // Comes first, so that the steps below find a conversation open.
  await openLastConversation();
  archiveStaleSessions();
  followSkills();
  // Waiting tasks are taken up after this has settled. If it rejects, the remaining steps are
  // skipped.
  await takeUpTasks();
  takeUpWaiting();
  nameByFirstWords();
  await offerUnfinished();
}

/**
 * Turns true once and never back.
 */
let isReady = false;
/**
 * A flag and no queue: three attempts to send before the page is ready lead to one submission,
 * with whatever the box holds by then.
 */
let isAwaited = false;
const ready = new Listeners<[]>();

/** What is sent before the page knows its conversation, and what runs in it, goes out as soon as it does. */
function submitWhenReady(event: Event): void {
  if (isReady) submit(event);
  else isAwaited = true;
}

function beReady(): void {
  // Set before the listeners are told, so that one of them that checks it finds the page ready.
  isReady = true;
  ready.emit();
  // An openConversation that was waiting resumes after this function has returned, since a
  // resolved promise continues later. The held message is thus submitted before the switch to
  // another conversation begins.
  if (isAwaited) submit();
}

async function openConversation(id: SessionId): Promise<void> {
  Router.navigateTo('agent');
  // Without this wait, start's own opening of the last conversation could come after the switch
  // and undo it.
  if (!isReady) await new Promise<void>((done) => ready.add(done));
  // That of a job is made while its notice shows.
  for (let tries = 0; !(id in getSessions()) && tries < 50; tries++) await pause(100);
  // Reached after at most 50 pauses of 100 ms, about five seconds, even if the conversation hasn't
  // turned up by then.
  await switchSession(id);
}

async function openLastConversation(): Promise<void> {
  const last = Store.load('agentCurrentSession', 'default');
  // The stored conversation counts if it still exists, then the first of the list, then a new one.
  // With "s3" stored but deleted and "s7" heading the list, "s7" opens; with an empty list, one is
  // created.
  const chosen = last in getSessions() ? last : (listSessions()[0]?.id ?? createSession());
  // One that can't be read must not keep the page from starting.
  await conversation.open(chosen).catch(() => conversation.open(createSession()));
}

/** The model's service is asked only while somebody looks at the page that says whether it answers. */
function enter(): void {
  // Runs apart from `start`, which binds listeners and must not be repeated on a visit.
  greet();
  // "刚刚" may be hours ago.
  renderSessionList();
  // Whoever opens the page wants to write, or to answer.
  if (!isAsking()) composer.box.focus({ preventScroll: true });
  // The visit doesn't wait for the service to answer.
  void showServiceStatus();
}

/** Esc stops the task from the box alone: elsewhere the user means what they look at. */
const stopByKey = (): boolean => document.activeElement === byId('agent-input') && stopFocused();
/**
 * One press does one thing: if it ends sharing, the task runs on, and a second press can stop it.
 */
const onEscape = (): boolean => endSharing() || stopByKey();

export function registerAgentPage(): void {
  // Published at registration, before `start` has run, which is why openConversation has to be
  // able to wait.
  publish('AgentModule', { prefillTask, openConversation });
  publish('AgentScope', {
    addAgentQuote: (text, label) => quotes.quote(text, label),
    renderSidebarSessionList: renderSessionList,
    loadSkills,
    // A getter, so that readers get the workspace of the moment and not the one at registration.
    get currentWorkspace() {
      return workspace.path;
    },
  });
  window.addEventListener('beforeunload', (event) => {
    // preventDefault makes the browser ask before it leaves. It does so while a task runs, unless
    // the store is detached.
    if (tasks.isRunning && !isStoreDetached()) event.preventDefault();
  });
  registerPage({
    route: 'agent',
    start,
    enter,
    leave: endSharing,
    escape: onEscape,
    scroll: () => transcript.newest.jump(),
  });
}
